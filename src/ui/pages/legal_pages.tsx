import { useEffect, useState } from 'react';
import { siteOrigin } from '../../common/origins.ts';
import { useViewContext, type ViewContext } from '../view_context.ts';
import { ErrorState } from './error_state.tsx';
import styles from './legal_pages.module.css';
import { LoadingState } from './loading_state.tsx';
import { PageScaffold } from './page_scaffold.tsx';

export const termsUrl = new URL('/legal/terms', siteOrigin);
export const privacyUrl = new URL('/legal/privacy', siteOrigin);

/** Shows a legal page inside the app; true once it has been closed, false when the address is none or can't be shown. */
export async function openLegalUrl(context: ViewContext, address: URL): Promise<boolean> {
  const known = [termsUrl, privacyUrl].find(({ origin, pathname }) => {
    return origin === address.origin && pathname === address.pathname;
  });
  if (!known || !context.mounted) return false;
  try {
    await context.navigator.push(known.pathname, () => <LegalPage address={known} />);
    return true;
  } catch {
    return false;
  }
}

/** A frame doesn't tell whether its page came. What another origin answers stays hidden, and counts as the page. */
export function isReachable(address: string, signal: AbortSignal): Promise<boolean> {
  return fetch(address, { mode: 'no-cors', signal }).then(
    ({ type, ok }) => type === 'opaque' || ok,
    () => false,
  );
}

type Loading = 'waiting' | 'reachable' | 'failed';

function LegalPage({ address }: { readonly address: URL }) {
  const { tr, isEnglish, colors } = useViewContext();
  const [state, setState] = useState<Loading>('waiting');
  const [attempt, setAttempt] = useState(0);

  const page = new URL(address);
  page.search = new URLSearchParams({ embed: '1', theme: colors.brightness, lang: isEnglish ? 'en' : 'zh' }).toString();
  const source = page.href;

  useEffect(() => {
    const request = new AbortController();
    void isReachable(source, request.signal).then(
      (reached) => request.signal.aborted || setState(reached ? 'reachable' : 'failed'),
    );
    return () => request.abort();
  }, [source, attempt]);

  const title = address === termsUrl ? tr('用户协议', 'User Agreement') : tr('隐私政策', 'Privacy Policy');
  const retry = () => {
    setState('waiting');
    setAttempt(attempt + 1);
  };
  return (
    <PageScaffold title={title} testId="legal-page">
      {state === 'waiting' && <LoadingState />}
      {state === 'failed' && <ErrorState alone onRetry={retry} />}
      {/* A new frame for each address: one that changes its address would take a step of Back. */}
      {/* Its address may be the app's own, and a script in it must not reach the reader's books and account. */}
      {state === 'reachable' && (
        <iframe key={source} className={styles.frame} src={source} title={title} sandbox="allow-scripts allow-popups" />
      )}
    </PageScaffold>
  );
}
