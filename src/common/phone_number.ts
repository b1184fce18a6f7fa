/** Blanks and hyphens between the groups, and the invisible marks that contact apps copy along. */
const separators = /[\s\p{Pd}\p{Cf}]/gu;

/** A mobile number of mainland China as "+86" and its 11 digits; undefined for anything else. */
export function parsePhoneNumber(text: string): string | undefined {
  const digits = /^(?:\+86)?(1[3-9]\d{9})$/.exec(text.replace(separators, ''))?.[1];
  return digits && `+86${digits}`;
}

/** What a field behind a fixed "+86" keeps of what was typed or pasted. */
export function nationalDigits(text: string): string {
  return (parsePhoneNumber(text)?.slice(3) ?? text.replace(/\D/g, '')).slice(0, 11);
}

/** "+86138****8000" */
export function maskPhoneNumber(number: string): string {
  return `${number.slice(0, 6)}****${number.slice(-4)}`;
}
