import styles from './skeleton.module.css';

/** Holds the place of something that is loading. */
export function Skeleton({ width, height }: { readonly width?: number | string; readonly height: number | string }) {
  return <div className={styles.skeleton} style={{ width, height }} aria-hidden="true" />;
}
