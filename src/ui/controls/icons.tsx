/** Drawn on a field of 24 × 24 with a round pen. */
const paths = {
  add: 'M12 5v14M5 12h14',
  'add-circle': 'M12 8v8M8 12h8M12 21a9 9 0 1 0 0-18 9 9 0 0 0 0 18z',
  back: 'M15 5l-7 7 7 7',
  book: 'M12 6.5C10 5 7.5 4.5 4 4.7v13.6c3.5-.2 6 .3 8 1.8 2-1.5 4.5-2 8-1.8V4.7C16.5 4.5 14 5 12 6.5zM12 6.5v13.6',
  bookmark: 'M7 4h10v16l-5-4-5 4z',
  chart: 'M5 20v-7M12 20V4M19 20v-11',
  check: 'M5 12.5l4.5 4.5L19 7.5',
  'check-circle': 'M8 12.3l2.8 2.8L16 9.5M12 21a9 9 0 1 0 0-18 9 9 0 0 0 0 18z',
  'chevron-down': 'M6 9.5l6 6 6-6',
  'chevron-right': 'M9.5 6l6 6-6 6',
  'chevron-up': 'M6 14.5l6-6 6 6',
  clock: 'M12 7.5V12l3 2M12 21a9 9 0 1 0 0-18 9 9 0 0 0 0 18z',
  close: 'M6.5 6.5l11 11M17.5 6.5l-11 11',
  cloud: 'M7.5 18.5a4 4 0 0 1-.5-7.97 5.5 5.5 0 0 1 10.7 1.22 3.4 3.4 0 0 1-.7 6.75z',
  compass: 'M15.5 8.5l-2 5-5 2 2-5zM12 21a9 9 0 1 0 0-18 9 9 0 0 0 0 18z',
  download: 'M12 4v11M7.5 10.7L12 15.2l4.5-4.5M5 19.5h14',
  folder: 'M4 18V6.5h5.5l2 2.5H20v9z',
  globe:
    'M3.5 12h17M12 3c2.6 2.5 3.9 5.5 3.9 9s-1.3 6.5-3.9 9c-2.6-2.5-3.9-5.5-3.9-9S9.4 5.5 12 3zM12 21a9 9 0 1 0 0-18 9 9 0 0 0 0 18z',
  help: 'M9.5 9.7a2.5 2.5 0 1 1 3.7 2.2c-.8.45-1.2.9-1.2 1.8M12 16.8v.01M12 21a9 9 0 1 0 0-18 9 9 0 0 0 0 18z',
  info: 'M12 11v5.5M12 7.7v.01M12 21a9 9 0 1 0 0-18 9 9 0 0 0 0 18z',
  more: 'M5.5 12h.01M12 12h.01M18.5 12h.01',
  pen: 'M4.5 19.5l1-4L16 5l3 3L8.5 18.5zM13.8 7.2l3 3',
  person: 'M12 12a4 4 0 1 0 0-8 4 4 0 0 0 0 8zM4.5 20c.8-3.6 3.7-5.5 7.5-5.5s6.7 1.9 7.5 5.5',
  pin: 'M9 4h6l-.7 6 3.2 3.5h-11L9.7 10zM12 13.5V20',
  refresh: 'M19.5 12a7.5 7.5 0 1 1-2.3-5.4M19.5 4v4h-4',
  search: 'M10.8 17.6a6.8 6.8 0 1 0 0-13.6 6.8 6.8 0 0 0 0 13.6zM15.7 15.7L20 20',
  settings:
    'M4 7.5h9M17 7.5h3M4 16.5h3M11 16.5h9M15 9.7a2.2 2.2 0 1 0 0-4.4 2.2 2.2 0 0 0 0 4.4zM9 18.7a2.2 2.2 0 1 0 0-4.4 2.2 2.2 0 0 0 0 4.4z',
  share: 'M12 15V4M8 7.5L12 3.7l4 3.8M7.5 11H5.5v9h13v-9h-2',
  store: 'M5 10v10h14V10M3.5 9L5 4h14l1.5 5a2.8 2.8 0 0 1-5.6 0 2.9 2.9 0 0 1-5.8 0 2.8 2.8 0 0 1-5.6 0z',
  trash: 'M4.5 7h15M9.5 7V4.5h5V7M6.5 7l.8 13h9.4l.8-13M10.3 10.5v6M13.7 10.5v6',
} as const;

export type IconName = keyof typeof paths;

export interface IconProps {
  readonly name: IconName;
  readonly size?: number;
}

/** A line icon in the colour of the text around it; what it means is said by the button that carries it. */
export function Icon({ name, size = 24 }: IconProps) {
  return (
    <svg
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeWidth={name === 'more' ? 2.6 : 1.7}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
      style={{ flex: 'none' }}
    >
      <path d={paths[name]} />
    </svg>
  );
}
