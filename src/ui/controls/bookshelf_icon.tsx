export interface BookshelfIconProps {
  /** `added`: the book stands on the shelf; `add`: it can be put there. */
  readonly style: 'added' | 'add';
  readonly color?: string;
  readonly size?: number;
}

/** Books on a shelf, with a tick or a plus beside them. */
export function BookshelfIcon({ style, color = 'currentColor', size = 24 }: BookshelfIconProps) {
  const mark = style === 'added' ? 'M14.5 11.2l2.3 2.3 4-4.7' : 'M17.6 7.6v7M14.1 11.1h7';
  return (
    <svg
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      stroke={color}
      strokeWidth="1.7"
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
    >
      <path d="M3 19.5h18M4.5 16.5V5H8v11.5zM8 16.5V8h3.5v8.5z" />
      <path d={mark} />
    </svg>
  );
}
