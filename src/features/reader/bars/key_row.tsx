/*
 * Draws the row of keys that open and close the reader's panels. A tap goes to `bars.togglePanel`,
 * and its outcome comes back through the selected panel, which marks the pressed key. The row
 * keeps no state of its own; it listens to the bars for the selection and to the contents for
 * whether there is anything to list.
 */
import type { ReactNode } from 'react';
import { Icon, type IconName } from '../../../ui/controls/icons.tsx';
import { useSelected } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import type { ContentsPages } from '../contents_pages.ts';
import styles from './key_row.module.css';
import { panelNames } from './panel_names.ts';
import type { ReaderBars, ReaderPanel } from './reader_bars.ts';

/** The five keys under the panel. */
export function KeyRow({ bars, contents }: { readonly bars: ReaderBars; readonly contents: ContentsPages }) {
  const { tr } = useViewContext();
  // Selected, not read once, so that the key comes alive when entries arrive after the row was
  // drawn.
  const hasContents = useSelected(contents, () => contents.toc.length > 0);
  // Taken from `opening`, since `panel` is undefined as soon as the bars hide: this way the key
  // stays pressed while the row slides out. With the translation panel open this is set, yet no
  // key matches it.
  const selected = useSelected(bars, () => bars.opening?.panel);

  // An open panel takes `data-page-keys` from the whole row, not just from the pressed key.
  const key = (panel: ReaderPanel, testId: string, mark: ReactNode) => (
    <button
      type="button"
      className={styles.key}
      aria-label={tr(...panelNames[panel])}
      aria-pressed={panel === selected}
      disabled={panel === 'toc' && !hasContents}
      data-page-keys={selected ? undefined : true}
      data-testid={testId}
      onClick={() => bars.togglePanel(panel)}
    >
      {mark}
    </button>
  );
  const icon = (name: IconName) => <Icon name={name} size={28} strokeWidth={1.45} />;
  return (
    <nav className={styles.row} data-testid="chrome-bottom">
      {key('toc', 'chrome-toc', icon('list'))}
      {key('notes', 'chrome-notes', icon('pen'))}
      {key('progress', 'chrome-progress', <ProgressTabMark selected={selected === 'progress'} />)}
      {key('brightness', 'chrome-brightness', <span className={styles.fills}>{icon('sun')}</span>)}
      {key('font', 'chrome-settings', icon('font-size'))}
    </nav>
  );
}

/** A slider's thumb on its track. */
function ProgressTabMark({ selected }: { readonly selected: boolean }) {
  // The markup is the same in both states but for the test id.
  return (
    <span className={styles.fills} data-testid="progress-tab-mark">
      <svg
        width={28}
        height={28}
        viewBox="0 0 24 24"
        stroke="currentColor"
        strokeWidth={1.45}
        strokeLinecap="round"
        aria-hidden="true"
        data-testid={selected ? 'progress-tab-filled' : 'progress-tab-hollow'}
      >
        <path d="M0.7 12H4M20 12h3.3" />
        <circle cx={12} cy={12} r={5.675} />
      </svg>
    </span>
  );
}
