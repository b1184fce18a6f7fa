/*
 * Draws placeholder bars and a row of three covers in place of content. The bars carry no text, so
 * the progressbar role and its translated label tell a screen reader that something is loading.
 */
import { Skeleton } from '../../ui/pages/skeleton.tsx';
import { useViewContext } from '../../ui/view_context.ts';
import styles from './catalog.module.css';

/** Stands for any page of the catalogue while it loads. */
export function HomeSkeleton() {
  const { tr } = useViewContext();
  return (
    <div className={styles.skeleton} role="progressbar" aria-label={tr('加载中', 'Loading')}>
      <Skeleton height={44} />
      <Skeleton height={120} />
      <Skeleton width={140} height={18} />
      <div className={styles.skeletonCovers}>
        <Skeleton height={160} />
        <Skeleton height={160} />
        <Skeleton height={160} />
      </div>
    </div>
  );
}
