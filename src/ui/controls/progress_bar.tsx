import { useViewContext } from '../view_context.ts';
import styles from './progress_bar.module.css';

/** A thin line that runs while something of unknown length is under way. */
export function ProgressBar({ label }: { readonly label?: string }) {
  const { tr } = useViewContext();
  return <div className={styles.bar} role="progressbar" aria-label={label ?? tr('加载中', 'Loading')} />;
}
