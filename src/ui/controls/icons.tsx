/** Drawn on a field of 24 × 24 with a round pen. */
const paths = {
  add: 'M12 5v14M5 12h14',
  'add-circle': 'M12 8v8M8 12h8M12 21a9 9 0 1 0 0-18 9 9 0 0 0 0 18z',
  alert: 'M12 7.5V13M12 16.3v.01M12 21a9 9 0 1 0 0-18 9 9 0 0 0 0 18z',
  'arrow-down': 'M12 5v14M6.5 13.5L12 19l5.5-5.5',
  'arrow-left': 'M19 12H5M10.5 6.5L5 12l5.5 5.5',
  'arrow-right': 'M5 12h14M13.5 6.5L19 12l-5.5 5.5',
  'arrow-up': 'M12 19V5M6.5 10.5L12 5l5.5 5.5',
  back: 'M15 5l-7 7 7 7',
  battery: 'M3 8h15.5v8H3zM21 10.8v2.4M6 10.8v2.4M9 10.8v2.4M12 10.8v2.4',
  book: 'M12 6.5C10 5 7.5 4.5 4 4.7v13.6c3.5-.2 6 .3 8 1.8 2-1.5 4.5-2 8-1.8V4.7C16.5 4.5 14 5 12 6.5zM12 6.5v13.6',
  bookmark: 'M7 4h10v16l-5-4-5 4z',
  'bookmark-add': 'M12.5 4H6v16l5.5-4 5.5 4v-8.5M17.5 3v6M14.5 6h6',
  'bookmark-added': 'M12 4H6v16l5.5-4 5.5 4v-8.5M14.8 6l2.1 2.1L21 4',
  'bookmark-added-closed': 'M11.6 4H6v16l5.5-4 5.5 4v-8.2A5.7 5.7 0 0 1 11.6 4zM14.8 6l2.1 2.1L21 4l-4.1 4.1z',
  category: 'M12 3.5l4 6.5H8zM4 14h6v6H4zM17 20.3a3.3 3.3 0 1 0 0-6.6 3.3 3.3 0 0 0 0 6.6z',
  chart: 'M5 20v-7M12 20V4M19 20v-11',
  check: 'M5 12.5l4.5 4.5L19 7.5',
  'check-circle': 'M8 12.3l2.8 2.8L16 9.5M12 21a9 9 0 1 0 0-18 9 9 0 0 0 0 18z',
  'chevron-down': 'M6 9.5l6 6 6-6',
  'chevron-left': 'M14.5 6l-6 6 6 6',
  'chevron-right': 'M9.5 6l6 6-6 6',
  'chevron-up': 'M6 14.5l6-6 6 6',
  'chevrons-down': 'M6 6l6 6 6-6M6 12.5l6 6 6-6',
  'chevrons-up': 'M6 18l6-6 6 6M6 11.5l6-6 6 6',
  circle: 'M12 21a9 9 0 1 0 0-18 9 9 0 0 0 0 18z',
  clock: 'M12 7.5V12l3 2M12 21a9 9 0 1 0 0-18 9 9 0 0 0 0 18z',
  close: 'M6.5 6.5l11 11M17.5 6.5l-11 11',
  'close-circle': 'M9 9l6 6M15 9l-6 6M12 21a9 9 0 1 0 0-18 9 9 0 0 0 0 18z',
  cloud: 'M7.5 18.5a4 4 0 0 1-.5-7.97 5.5 5.5 0 0 1 10.7 1.22 3.4 3.4 0 0 1-.7 6.75z',
  compass: 'M15.5 8.5l-2 5-5 2 2-5zM12 21a9 9 0 1 0 0-18 9 9 0 0 0 0 18z',
  copy: 'M8.5 8.5h11v12h-11zM15.5 8.5v-5h-11v12h4',
  device: 'M8.5 3h7a2 2 0 0 1 2 2v14a2 2 0 0 1-2 2h-7a2 2 0 0 1-2-2V5a2 2 0 0 1 2-2zM10.5 17.8h3',
  download: 'M12 4v11M7.5 10.7L12 15.2l4.5-4.5M5 19.5h14',
  external: 'M14 4.5h5.5V10M19.5 4.5L11 13M10 5.5H4.5v14h14V14',
  eye: 'M2.8 12C5 7.8 8.2 5.8 12 5.8s7 2 9.2 6.2c-2.2 4.2-5.4 6.2-9.2 6.2S5 16.2 2.8 12zM12 14.8a2.8 2.8 0 1 0 0-5.6 2.8 2.8 0 0 0 0 5.6z',
  'eye-off':
    'M2.8 12C5 7.8 8.2 5.8 12 5.8s7 2 9.2 6.2c-2.2 4.2-5.4 6.2-9.2 6.2S5 16.2 2.8 12zM12 14.8a2.8 2.8 0 1 0 0-5.6 2.8 2.8 0 0 0 0 5.6zM4.5 4l15 16',
  'face-happy': 'M8.5 14c.8 1.5 2 2.2 3.5 2.2s2.7-.7 3.5-2.2M9 9.7v.01M15 9.7v.01M12 21a9 9 0 1 0 0-18 9 9 0 0 0 0 18z',
  'face-neutral': 'M9 15h6M9 9.7v.01M15 9.7v.01M12 21a9 9 0 1 0 0-18 9 9 0 0 0 0 18z',
  'face-sad': 'M8.5 16c.8-1.4 2-2 3.5-2s2.7.6 3.5 2M9 9.7v.01M15 9.7v.01M12 21a9 9 0 1 0 0-18 9 9 0 0 0 0 18z',
  filter: 'M4 7h16M7 12h10M10 17h4',
  folder: 'M4 18V6.5h5.5l2 2.5H20v9z',
  'font-size': 'M2.5 19L8 5l5.5 14M4.5 14h7M15.5 19l3-8 3 8M16.5 16.5h4',
  grid: 'M4.5 4.5h6v6h-6zM13.5 4.5h6v6h-6zM4.5 13.5h6v6h-6zM13.5 13.5h6v6h-6z',
  help: 'M9.5 9.7a2.5 2.5 0 1 1 3.7 2.2c-.8.45-1.2.9-1.2 1.8M12 16.8v.01M12 21a9 9 0 1 0 0-18 9 9 0 0 0 0 18z',
  history: 'M4.5 12a7.7 7.7 0 1 0 2.3-5.5L4.5 8.8M4.5 4.5v4.3h4.3M12.2 8v4.3l2.8 1.7',
  info: 'M12 11v5.5M12 7.7v.01M12 21a9 9 0 1 0 0-18 9 9 0 0 0 0 18z',
  list: 'M9 6.5h11M9 12h11M9 17.5h11M4.5 6.5h.01M4.5 12h.01M4.5 17.5h.01',
  'list-add': 'M4 6.5h14M4 11.5h14M4 16.5h7M17.5 14.5v6M14.5 17.5h6',
  lock: 'M5.5 10.5h13V20h-13zM8.5 10.5v-3a3.5 3.5 0 0 1 7 0v3M12 14.3v2',
  moon: 'M20 14.2A8.3 8.3 0 1 1 9.8 4a6.6 6.6 0 0 0 10.2 10.2z',
  more: 'M5.5 12h.01M12 12h.01M18.5 12h.01',
  'more-vertical': 'M12 5.5v.01M12 12v.01M12 18.5v.01',
  notes: 'M5 4h14v11l-5 5H5zM19 15h-5v5M8.5 8.5h7M8.5 12h4',
  pause: 'M8.5 5.5v13M15.5 5.5v13',
  pen: 'M4.5 19.5l1-4L16 5l3 3L8.5 18.5zM13.8 7.2l3 3',
  person: 'M12 12a4 4 0 1 0 0-8 4 4 0 0 0 0 8zM4.5 20c.8-3.6 3.7-5.5 7.5-5.5s6.7 1.9 7.5 5.5',
  phone:
    'M5.5 4H9l1.5 4.3-2.1 1.6a11 11 0 0 0 5.7 5.7l1.6-2.1L20 15v3.5a1.5 1.5 0 0 1-1.6 1.5C11 19.4 4.6 13 4 5.6A1.5 1.5 0 0 1 5.5 4z',
  pin: 'M9 4h6l-.7 6 3.2 3.5h-11L9.7 10zM12 13.5V20',
  play: 'M8 5.2v13.6L19 12z',
  quote: 'M10 12.5H4.5v-6H10v6c0 2.8-1.3 4.5-3.8 5.3M19.5 12.5H14v-6h5.5v6c0 2.8-1.3 4.5-3.8 5.3',
  refresh: 'M19.5 12a7.5 7.5 0 1 1-2.3-5.4M19.5 4v4h-4',
  replay: 'M4.5 12a7.5 7.5 0 1 0 2.3-5.4M4.5 4v4h4',
  rotate: 'M4 4h8v12H4zM15 12h5v8H8v-1M15 4.5c2.6.2 4.2 1.8 4.4 4.5M17.6 7.5l1.8 1.7 1.7-1.8',
  search: 'M10.8 17.6a6.8 6.8 0 1 0 0-13.6 6.8 6.8 0 0 0 0 13.6zM15.7 15.7L20 20',
  'search-off': 'M10.8 17.6a6.8 6.8 0 1 0 0-13.6 6.8 6.8 0 0 0 0 13.6zM15.7 15.7L20 20M8.6 8.6L13 13M13 8.6L8.6 13',
  settings:
    'M4 7.5h9M17 7.5h3M4 16.5h3M11 16.5h9M15 9.7a2.2 2.2 0 1 0 0-4.4 2.2 2.2 0 0 0 0 4.4zM9 18.7a2.2 2.2 0 1 0 0-4.4 2.2 2.2 0 0 0 0 4.4z',
  share: 'M12 15V4M8 7.5L12 3.7l4 3.8M7.5 11H5.5v9h13v-9h-2',
  shelf: 'M3.5 20h17M5.5 20V5h4v15M9.5 8h4v12M14.2 8.6l3.2-.9 3 11.4',
  signal: 'M4.5 20v-5h3.4v5zM10.3 20V10h3.4v10zM16.1 20V4.5h3.4V20z',
  sparkle: 'M10 6c.7 4.4 2.6 6.3 7 7-4.4.7-6.3 2.6-7 7-.7-4.4-2.6-6.3-7-7 4.4-.7 6.3-2.6 7-7zM18.5 3v5M16 5.5h5',
  speaker: 'M4 9.5h3.2L12 5.5v13l-4.8-4H4zM15.3 9.2a4 4 0 0 1 0 5.6M18 6.5a7.8 7.8 0 0 1 0 11',
  'speaker-off': 'M4 9.5h3.2L12 5.5v13l-4.8-4H4zM16 9.5l5 5M21 9.5l-5 5',
  stop: 'M6.5 6.5h11v11h-11z',
  store: 'M5 10v10h14V10M3.5 9L5 4h14l1.5 5a2.8 2.8 0 0 1-5.6 0 2.9 2.9 0 0 1-5.8 0 2.8 2.8 0 0 1-5.6 0z',
  sun: 'M12 16a4 4 0 1 0 0-8 4 4 0 0 0 0 8zM12 3v2M12 19v2M3 12h2M19 12h2M5.6 5.6L7 7M17 17l1.4 1.4M5.6 18.4L7 17M17 7l1.4-1.4',
  sync: 'M4.5 11a7.6 7.6 0 0 1 13.7-3.5M18.5 3.5v4.3h-4.3M19.5 13a7.6 7.6 0 0 1-13.7 3.5M5.5 20.5v-4.3h4.3',
  translate: 'M3.5 6h11M9 3.8V6M12 6c-1 4-3.5 7-7.5 9M6.2 9c1.1 2.2 2.8 3.9 5 5.2M12.5 20.5l4.2-10 4.2 10M14 17.2h5.4',
  trash: 'M4.5 7h15M9.5 7V4.5h5V7M6.5 7l.8 13h9.4l.8-13M10.3 10.5v6M13.7 10.5v6',
  trophy: 'M7.5 4h9v5.5a4.5 4.5 0 0 1-9 0zM7.5 6H4c0 3 1.3 4.7 3.8 5M16.5 6H20c0 3-1.3 4.7-3.8 5M12 14v6M8.5 20h7',
} as const;

/**
 * The keys of the table are the one list of names: a new entry can be used at once, and removing
 * or renaming one makes the type checker point out each typed use of the old name, such as the
 * "chevron-down" of the filter button.
 */
export type IconName = keyof typeof paths;

/**
 * `Object.keys` is typed as plain strings, so the cast gives back what is known here: the table is
 * a constant literal with no other keys. The names come in the order of the table, which holds for
 * keys that are not whole numbers. It is one array for all importers, so sort or change a copy,
 * not this one.
 */
export const iconNames = Object.keys(paths) as IconName[];

/**
 * Only the name is required. The defaults stand in the parameter list of `Icon`, and they also
 * apply where a prop is passed as undefined.
 */
export interface IconProps {
  /**
   * Besides the drawing it picks the default stroke: a name that begins with "more" gets 2.6 in
   * place of 1.7. The dots of those icons are lines only 0.01 long, which the round caps turn into
   * discs as wide as the stroke. A new icon whose name happens to begin that way would be drawn
   * with the heavy line too.
   */
  readonly name: IconName;
  /**
   * Width and height alike, in CSS pixels. The drawing is scaled as a whole, its lines included:
   * at a size of 18 the default stroke of 1.7 comes out as 1.7 × 18 / 24, about 1.3 pixels.
   */
  readonly size?: number;
  /** For closed shapes: the sun, the bookmark, the circle. */
  readonly filled?: boolean;
  /**
   * Measured on the field of 24, not in pixels of the screen. To keep a line of 1.7 pixels at a
   * size of 48, pass 0.85. Zero is taken as given, and leaves nothing to see of an icon that is
   * not filled.
   */
  readonly strokeWidth?: number;
}

/** A line icon in the colour of the text around it; what it means is said by the button that carries it. */
export function Icon({
  name,
  size = 24,
  filled = false,
  strokeWidth = name.startsWith('more') ? 2.6 : 1.7,
}: IconProps) {
  // Each icon is a single path with one colour for stroke and fill. Filled, an open line is closed
  // by a straight edge, so a chevron turns into a triangle, and the tick in "check-circle" is lost
  // in its disc. The svg is hidden from screen readers, so a button that holds nothing else needs
  // a label of its own. `flex: 'none'` keeps a long text beside the icon from squeezing it in a
  // flex row.
  return (
    <svg
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill={filled ? 'currentColor' : 'none'}
      stroke="currentColor"
      strokeWidth={strokeWidth}
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
      style={{ flex: 'none' }}
    >
      <path d={paths[name]} />
    </svg>
  );
}
