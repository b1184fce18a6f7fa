/*
 * Draws a search field that keeps no text of its own: what is typed goes out through `onChange`
 * and shows as the caller passes it back in `value`. The search key reports that same `value`, not
 * the content of the element. A button to clear the text is there only while there is some, and
 * works through the same `onChange`.
 */
import { type RefObject, useRef } from 'react';
import { Icon } from '../controls/icons.tsx';
import { useViewContext } from '../view_context.ts';
import { type TextElement, TextInput } from './text_input.tsx';
import styles from './vuna_search.module.css';
import { defaultSearchHint } from './vuna_search_bar.tsx';

export interface VunaSearchFieldProps {
  readonly value: string;
  readonly hint?: string;
  /** What screen readers call it, where the hint is only an example. */
  readonly label?: string;
  readonly onChange: (value: string) => void;
  /** The keyboard's search key. */
  readonly onSubmit?: (value: string) => void;
  readonly inputRef?: RefObject<TextElement | null>;
  readonly autoFocus?: boolean;
  readonly maxLength?: number;
  readonly testId?: string;
  readonly clearTestId?: string;
}

export function VunaSearchField(props: VunaSearchFieldProps) {
  const { value, hint, label, onChange, onSubmit, inputRef, autoFocus, maxLength, testId, clearTestId } = props;
  const context = useViewContext();
  const ownRef = useRef<TextElement>(null);
  // The caller's ref takes the place of the own one, so the clear button finds the element in
  // either case.
  const input = inputRef ?? ownRef;
  const text = hint ?? defaultSearchHint(context);
  return (
    <div className={styles.bar}>
      <label className={styles.field}>
        <Icon name="search" size={20} />
        <TextInput
          ref={input}
          inputMode="search"
          enterKeyHint="search"
          autoComplete="off"
          autoFocus={autoFocus}
          maxLength={maxLength}
          placeholder={text}
          aria-label={label ?? text}
          value={value}
          testId={testId}
          onChange={onChange}
          onSubmit={() => onSubmit?.(value)}
        />
      </label>
      {value !== '' && (
        <button
          type="button"
          className={styles.clear}
          title={context.tr('清空搜索', 'Clear search')}
          aria-label={context.tr('清空搜索', 'Clear search')}
          data-testid={clearTestId}
          onClick={() => {
            onChange('');
            // The button goes away with the text, and the focus it took when pressed would be lost
            // with it; back in the field, the reader can type on.
            input.current?.focus();
          }}
        >
          <Icon name="close" size={18} />
        </button>
      )}
    </div>
  );
}
