import { type Ref, useId } from 'react';
import { LegalLink } from '../../ui/pages/legal_link.tsx';
import { useViewContext } from '../../ui/view_context.ts';
import styles from './agreement_row.module.css';
import type { SignInState } from './sign_in_state.ts';

export function AgreementRow({ state, ref }: { readonly state: SignInState; readonly ref?: Ref<HTMLDivElement> }) {
  const { tr } = useViewContext();
  const id = useId();
  const open = (address: URL) => void state.openLegal(address);
  return (
    <div ref={ref} className={styles.row}>
      <label className={styles.target} data-testid="login-consent-hit-target">
        <input
          id={id}
          type="checkbox"
          checked={state.agreed}
          disabled={state.disabled}
          aria-labelledby={`${id}-words`}
          data-testid="login-consent"
          onChange={() => state.toggleAgreement()}
        />
      </label>
      <p id={`${id}-words`} className={styles.words}>
        <label htmlFor={id} data-testid="login-consent-label">
          {tr('我已阅读并同意 ', 'I have read and agree to the ')}
        </label>
        <LegalLink to="terms" label={tr('用户协议', 'User Agreement')} onOpen={open} testId="login-terms" />
        <span>{tr(' 与 ', ' and ')}</span>
        <LegalLink to="privacy" label={tr('隐私政策', 'Privacy Policy')} onOpen={open} testId="login-privacy" />
      </p>
    </div>
  );
}
