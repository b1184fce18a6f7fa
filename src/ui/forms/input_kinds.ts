/*
 * Bundles of props to spread into `TextInput`, and a function that takes the focus from an input,
 * and the keyboard with it.
 */
import { nationalDigits } from '../../common/phone_number.ts';
import type { TextInputProps } from './text_input.tsx';

type InputKind = Partial<TextInputProps>;

/** Neither corrected, nor sent out to be spelled. */
export const verbatimInput = { autoCapitalize: 'none', autoCorrect: 'off', spellCheck: false } satisfies InputKind;

export const phoneInput = { type: 'tel', autoComplete: 'tel-national', filter: nationalDigits } satisfies InputKind;

export const codeInput = {
  inputMode: 'numeric',
  autoComplete: 'one-time-code',
  // Runs before the cut to `maxLength`, so a pasted "12 34-56" arrives whole as "123456".
  filter: (text) => text.replace(/\D/g, ''),
  maxLength: 6,
} satisfies InputKind;

export function hideKeyboard(): void {
  if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur();
}
