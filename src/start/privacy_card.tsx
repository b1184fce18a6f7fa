/*
 * Asks the reader to accept the agreements and offers two ways on. Accepting is handed to the
 * caller through onAccept, while declining pushes the offline reading page. The links to both
 * agreements are set into the sentence of whichever language is shown, and a notice precedes it
 * when an earlier acceptance is outdated.
 */
import { lazyPage } from '../app/lazy_page.tsx';
import { StartCard } from '../app/start_card.tsx';
import { TextButton, VunaGradientButton } from '../ui/controls/buttons.tsx';
import { LegalLink } from '../ui/pages/legal_link.tsx';
import { useViewContext } from '../ui/view_context.ts';
import styles from './privacy_card.module.css';

/**
 * The dynamic import keeps the page's code out of what this card loads with itself.
 */
const OfflineReadingPage = lazyPage(async () => (await import('./offline_reading_page.tsx')).OfflineReadingPage);

export interface PrivacyCardProps {
  /** An earlier acceptance no longer covers the agreements. */
  readonly outdated: boolean;
  readonly onAccept: () => void;
}

export function PrivacyCard({ outdated, onAccept }: PrivacyCardProps) {
  const context = useViewContext();
  const { tr, navigator } = context;

  // Made ahead of the markup because the English and the Chinese sentence each place both links
  // inside their own wording.
  const terms = <LegalLink to="terms" testId="privacy-terms" />;
  const policy = <LegalLink to="privacy" testId="privacy-policy" />;
  // Declining doesn't call onAccept, so consent stays as it was and the page merely goes on top.
  const decline = () => navigator.push('/offline-reading', () => <OfflineReadingPage />);

  return (
    <StartCard
      testId="privacy-card"
      title={tr('欢迎使用 Vuna', 'Welcome to Vuna')}
      actions={
        <>
          <VunaGradientButton label={tr('同意并继续', 'Agree and continue')} onTap={onAccept} testId="privacy-accept" />
          <TextButton
            muted
            label={tr('暂不同意，离线阅读', 'Decline and read offline')}
            onTap={decline}
            testId="privacy-decline"
          />
        </>
      }
    >
      {outdated && (
        <p className={styles.updated} data-testid="privacy-updated">
          {tr('协议已更新，请重新阅读。', 'The agreements have changed. Please read them again.')}
        </p>
      )}
      <p className={styles.body} data-testid="privacy-body">
        {context.isEnglish ? (
          <>
            Translation, reading suggestions and update checks go online. Before you start, read and accept the {terms}{' '}
            and the {policy}.
          </>
        ) : (
          <>
            翻译、阅读推荐和更新检查需要联网。使用前请阅读并同意{terms}与{policy}。
          </>
        )}
      </p>
    </StartCard>
  );
}
