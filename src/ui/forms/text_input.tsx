import {
  type ChangeEvent,
  type CompositionEvent,
  type InputHTMLAttributes,
  type KeyboardEvent,
  type Ref,
  useState,
} from 'react';
import styles from './text_input.module.css';

export type TextElement = HTMLInputElement & HTMLTextAreaElement;

type NativeProps = Omit<InputHTMLAttributes<TextElement>, 'value' | 'onChange' | 'onSubmit' | 'maxLength' | 'disabled'>;

export interface TextInputProps extends NativeProps {
  readonly value: string;
  readonly onChange: (value: string) => void;
  /** Enter in a field of one line. */
  readonly onSubmit?: (() => void) | undefined;
  /** Grows with its text between these numbers of lines; absent: one line. */
  readonly lines?: readonly [least: number, most: number];
  /** In characters: the browser's own limit counts an emoji twice, and cuts a pasted text before it is filtered. */
  readonly maxLength?: number | undefined;
  readonly filter?: ((text: string) => string) | undefined;
  readonly ref?: Ref<TextElement> | undefined;
  readonly testId?: string | undefined;
}

/** Android's keyboards compose English words too: to wait for them would mean to wait for the next blank. */
const composesEveryWord = /Android/.test(globalThis.navigator?.userAgent ?? '');

/**
 * The bare text field under every look. It keeps a half-typed syllable to itself. While something is under way make it
 * `readOnly`: a disabled field loses the focus, and the keyboard with it.
 */
export function TextInput({
  value,
  onChange,
  onSubmit,
  onKeyDown,
  lines,
  maxLength,
  filter,
  className = '',
  style,
  testId,
  ...native
}: TextInputProps) {
  const [composed, setComposed] = useState<string>();

  const tell = ({ value: typed }: TextElement) => {
    const text = [...(filter?.(typed) ?? typed)].slice(0, maxLength).join('');
    if (text !== value) onChange(text);
  };
  const finish = (element: TextElement) => {
    if (lines && maxLength !== undefined) cutBeforeCaret(element, maxLength);
    tell(element);
  };
  const field = {
    ...native,
    className: `${styles.input} ${className}`,
    value: composed ?? value,
    'data-testid': testId,
    onChange({ target, nativeEvent }: ChangeEvent<TextElement>) {
      const { isComposing } = nativeEvent as InputEvent;
      setComposed(isComposing ? target.value : undefined);
      if (!isComposing) finish(target);
      else if (composesEveryWord) tell(target);
    },
    onCompositionEnd({ currentTarget }: CompositionEvent<TextElement>) {
      setComposed(undefined);
      finish(currentTarget);
    },
    onKeyDown(event: KeyboardEvent<TextElement>) {
      onKeyDown?.(event);
      // Safari has ended the composition by the time it sends the Enter that ended it, and marks that key with 229.
      if (event.key !== 'Enter' || event.nativeEvent.isComposing || event.keyCode === 229 || lines) return;
      // In a form it would load the app anew.
      event.preventDefault();
      onSubmit?.();
    },
  };
  if (!lines) return <input type="text" {...field} style={style} />;
  return <textarea {...field} rows={lines[0]} style={{ '--least': lines[0], '--most': lines[1], ...style }} />;
}

/** What is too much comes off the words just put in, not off the end of a long text, where nobody would see it go. */
function cutBeforeCaret(element: TextElement, maxLength: number): void {
  const { value, selectionEnd } = element;
  const excess = [...value].length - maxLength;
  if (excess <= 0) return;
  const kept = [...value.slice(0, selectionEnd)].slice(0, -excess).join('');
  element.value = kept + value.slice(selectionEnd);
  element.setSelectionRange(kept.length, kept.length);
}
