/*
 * Asks the reader to accept newer agreements, after testing that both documents can be reached.
 * The dialog moves from `loading` to `ready` or `failed`, and a retry sets it back to `loading`,
 * which starts the test again. The caller gets `true` only from the accept button. `check` is
 * called before the dialog opens and again after the test, since the caller may have gone in
 * between.
 */
import { useEffect, useState } from 'react';
import type { PolicyVersions } from '../../data/settings/policy_versions.ts';
import { FilledButton, SecondaryActionButton } from '../../ui/controls/buttons.tsx';
import { DialogFrame, showVunaDialog } from '../../ui/layers/vuna_dialog.tsx';
import { LegalLink } from '../../ui/pages/legal_link.tsx';
import { isReachable, privacyUrl, termsUrl } from '../../ui/pages/legal_pages.tsx';
import { useViewContext, type ViewContext } from '../../ui/view_context.ts';
import styles from './sign_in_dialogs.module.css';

/** Asks to accept the service's newer agreements. `check` throws once nobody waits for the answer any more. */
export async function showPolicyConsentUpdate(
  context: ViewContext,
  required: PolicyVersions,
  check: () => void,
): Promise<boolean> {
  // If this throws, the returned promise rejects and no dialog is opened.
  check();
  const build = () => <PolicyUpdateDialog required={required} check={check} />;
  // A dialog that closes without an answer counts as declined.
  return (await showVunaDialog<boolean>(context, build, { key: 'policy-update-dialog' })) ?? false;
}

function PolicyUpdateDialog({ required, check }: { readonly required: PolicyVersions; readonly check: () => void }) {
  const { tr, route } = useViewContext();
  const [documents, setDocuments] = useState<'loading' | 'ready' | 'failed'>('loading');

  // Nobody is asked to accept what they can't read.
  useEffect(() => {
    // The effect runs again whenever `documents` changes; without this line each result would
    // start another test.
    if (documents !== 'loading') return;
    // Both requests share one signal, so the limit is 8 seconds for the pair, not for each.
    const signal = AbortSignal.timeout(8000);
    Promise.all([termsUrl, privacyUrl].map(({ href }) => isReachable(href, signal)))
      .then((reached) => {
        // A throw here skips the state change and lands in the `catch` below, which closes the
        // dialog with `false`. A rejected request ends the same way, whereas one that reports
        // `false` leads to `failed` and can be retried.
        check();
        // One missing document is enough to fail: [true, false] gives `failed`.
        setDocuments(reached.every(Boolean) ? 'ready' : 'failed');
      })
      .catch(() => route.close(false));
  }, [documents, check, route]);

  // Accepting is possible only in `ready`: the button is busy while loading, and after a failure
  // Retry takes its place. Declining works in all three states.
  return (
    <DialogFrame
      title={tr('协议已更新', 'The agreements have changed')}
      actions={
        <>
          <SecondaryActionButton
            label={tr('暂不同意', 'Decline')}
            onTap={() => route.close(false)}
            testId="policy-update-decline"
          />
          {documents === 'failed' ? (
            <FilledButton
              label={tr('重试', 'Retry')}
              onTap={() => setDocuments('loading')}
              testId="policy-update-retry"
            />
          ) : (
            <FilledButton
              label={tr('同意并继续', 'Agree and continue')}
              busy={documents === 'loading'}
              onTap={() => route.close(true)}
              testId="policy-update-accept"
            />
          )}
        </>
      }
    >
      {tr('请阅读并同意现行协议后继续。', 'Read and accept the current versions to continue.')}
      <ul className={styles.documents}>
        {(['terms', 'privacy'] as const).map((name) => (
          <li key={name}>
            <LegalLink to={name} />
            <small>{required[name]}</small>
          </li>
        ))}
      </ul>
      {documents === 'failed' && (
        <p className={styles.failure} role="alert">
          {tr('暂时无法获取现行协议，请稍后重试', 'Could not load the current agreements. Try again.')}
        </p>
      )}
    </DialogFrame>
  );
}
