import { useViewContext } from '../view_context.ts';
import styles from './legal_link.module.css';
import { openLegalUrl, privacyUrl, termsUrl } from './legal_pages.tsx';

export interface LegalLinkProps {
  readonly to: 'terms' | 'privacy';
  /** Absent: the agreement's name. */
  readonly label?: string;
  /** In place of opening the agreement, for a page that has to do so itself. */
  readonly onOpen?: (address: URL) => void;
  readonly testId?: string;
}

/** A link to one of the agreements within a sentence. */
export function LegalLink({ to, label, onOpen, testId }: LegalLinkProps) {
  const context = useViewContext();
  const { tr } = context;
  const address = to === 'terms' ? termsUrl : privacyUrl;
  return (
    <a
      className={styles.link}
      href={address.href}
      data-testid={testId}
      onClick={(event) => {
        event.preventDefault();
        if (onOpen) onOpen(address);
        else void openLegalUrl(context, address);
      }}
    >
      {label ?? (to === 'terms' ? tr('《用户协议》', 'User Agreement') : tr('《隐私政策》', 'Privacy Policy'))}
    </a>
  );
}
