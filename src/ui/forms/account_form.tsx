import { type ReactNode, useId } from 'react';
import { AppCard } from '../pages/app_card.tsx';
import styles from './account_form.module.css';
import { TextInput, type TextInputProps } from './text_input.tsx';

export function AccountFormCard({ testId, children }: { readonly testId?: string; readonly children: ReactNode }) {
  return (
    <AppCard radius={12} testId={testId}>
      <div className={styles.column}>{children}</div>
    </AppCard>
  );
}

export interface AccountFormHintProps {
  readonly text: string;
  readonly error?: boolean;
  readonly testId?: string;
}

export function AccountFormHint({ text, error = false, testId }: AccountFormHintProps) {
  return (
    <p
      className={error ? `${styles.hint} ${styles.error}` : styles.hint}
      role={error ? 'alert' : undefined}
      data-testid={testId}
    >
      {text}
    </p>
  );
}

export interface AccountInputProps extends TextInputProps {
  readonly label: string;
  readonly hint?: string;
  /** Stands fixed before what is typed, such as a country code. */
  readonly prefix?: string;
  /** Stands under the field while there is no error. */
  readonly helper?: string;
  readonly counter?: string;
  readonly error?: string | undefined;
  /** Stands at the end of the field, such as a button. */
  readonly trailing?: ReactNode;
}

/** The text field of the account forms, its label always above what is typed. */
export function AccountInput(props: AccountInputProps) {
  const { label, hint, prefix, helper, counter, error, trailing, ...input } = props;
  const id = useId();
  return (
    <div>
      <div className={styles.box} data-error={error !== undefined}>
        <label htmlFor={id}>{label}</label>
        <div className={styles.line}>
          {prefix !== undefined && <span>{prefix}</span>}
          <TextInput
            {...input}
            id={id}
            placeholder={hint}
            aria-invalid={error !== undefined}
            aria-describedby={(error ?? helper) && `${id}-note`}
          />
          {trailing}
        </div>
      </div>
      {(error ?? helper ?? counter) !== undefined && (
        <div className={styles.below}>
          <span id={`${id}-note`} aria-live="polite" className={error === undefined ? undefined : styles.error}>
            {error ?? helper}
          </span>
          <span className={styles.counter}>{counter}</span>
        </div>
      )}
    </div>
  );
}
