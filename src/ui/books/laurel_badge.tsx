import styles from './laurel_badge.module.css';

/** Where each leaf grows from the branch, and how it is turned. */
const leaves = [
  [8.6, 21.6, -78],
  [5.9, 17.6, -58],
  [4.7, 13, -38],
  [5, 8.6, -16],
  [6.6, 5.4, 26],
  [5.9, 17.6, 22],
  [4.7, 13, 40],
] as const;

/** A book's grade between two laurel branches; `size` is that of its text. */
export function LaurelBadge({ text, size = 12 }: { readonly text: string; readonly size?: number | string }) {
  const branch = (
    <svg className={styles.branch} viewBox="0 0 12 24" fill="currentColor" aria-hidden="true">
      <path d="M11 23.2C4 20 3 11 6.6 5.4" fill="none" stroke="currentColor" strokeWidth="0.8" strokeLinecap="round" />
      {leaves.map(([x, y, angle]) => (
        <path key={angle} d="M0 0Q-2.5-2.8 0-5.4Q2.5-2.8 0 0" transform={`translate(${x} ${y}) rotate(${angle})`} />
      ))}
    </svg>
  );
  return (
    <span className={styles.badge} style={{ fontSize: size }}>
      {branch}
      {text}
      {branch}
    </span>
  );
}
