import { Spinner } from '../controls/buttons.tsx';
import { useViewContext } from '../view_context.ts';
import styles from './states.module.css';

/** Stands for something that is on its way; seen only when that takes a moment. */
export function LoadingState() {
  const { tr } = useViewContext();
  return (
    <div className={styles.loading} role="progressbar" aria-label={tr('加载中', 'Loading')}>
      <Spinner size={28} />
    </div>
  );
}
