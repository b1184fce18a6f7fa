import { Spinner } from '../controls/buttons.tsx';
import { useViewContext } from '../view_context.ts';
import styles from './states.module.css';

/** Stands for a part of a page that is on its way. `idle` keeps its room, so that a list's end doesn't jump. */
export function LoadingRow({ idle = false }: { readonly idle?: boolean }) {
  const { tr } = useViewContext();
  if (idle) return <div className={styles.row} />;
  return (
    <div className={styles.row} role="progressbar" aria-label={tr('加载中', 'Loading')}>
      <Spinner size={20} />
    </div>
  );
}
