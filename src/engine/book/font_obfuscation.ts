import { sha1 } from './sha1.ts';

/** How a font's first bytes are scrambled, so that it can't be lifted out of the book and used elsewhere. */
export type FontObfuscation = 'idpf' | 'adobe';

export const fontObfuscations: ReadonlyMap<string, FontObfuscation> = new Map([
  ['http://www.idpf.org/2008/embedding', 'idpf'],
  ['http://ns.adobe.com/pdf/enc#RC', 'adobe'],
]);

/** The font as it was before; changes `bytes`. `identifiers` are the book's own, its unique one first. */
export function revealFont(bytes: Uint8Array, method: FontObfuscation, identifiers: readonly string[]): void {
  const key = method === 'idpf' ? idpfKey(identifiers[0] ?? '') : adobeKey(identifiers);
  if (!key) return;
  const end = Math.min(bytes.length, method === 'idpf' ? 1040 : 1024);
  for (let i = 0; i < end; i++) bytes[i]! ^= key[i % key.length]!;
}

function idpfKey(identifier: string): Uint8Array {
  return sha1(new TextEncoder().encode(identifier.replace(/[ \t\r\n]/g, '')));
}

/** The number of the first identifier that is a UUID. */
function adobeKey(identifiers: readonly string[]): Uint8Array | undefined {
  for (const identifier of identifiers) {
    const digits = identifier
      .replace(/^urn:uuid:/i, '')
      .replaceAll('-', '')
      .trim();
    if (!/^[0-9a-f]{32}$/i.test(digits)) continue;
    return Uint8Array.from(digits.match(/../g)!, (pair) => Number.parseInt(pair, 16));
  }
  return undefined;
}
