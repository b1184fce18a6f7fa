import { useEffect, useLayoutEffect, useRef } from 'react';
import { formatReadingDurationCompact } from '../../../common/format/format_reading_duration.ts';
import { Icon } from '../../../ui/controls/icons.tsx';
import { useNotifier, useOwned } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { autoPageLabel } from '../panels/auto_page_label.ts';
import { PillSlider } from '../panels/pill_slider.tsx';
import type { BookFigures } from './book_figures.ts';
import type { BookScale } from './book_scale.ts';
import styles from './progress_panel.module.css';
import { type BookSeeker, ProgressState } from './progress_state.ts';

export interface ProgressPanelProps extends BookSeeker {
  readonly scale: BookScale;
  readonly figures: BookFigures;
  readonly onOpenDetails: () => void;
  readonly autoPaging: boolean;
  readonly onToggleAutoPage: () => void;
}

/** Where the reader is in the whole book, and the way to any other place in it. */
export function ProgressPanel(props: ProgressPanelProps) {
  const context = useViewContext();
  const { tr, isEnglish } = context;
  const state = useOwned(() => new ProgressState(props.scale, props));
  useLayoutEffect(() => state.follow(props.scale), [state, props.scale]);
  const { scale, value, marker, isDragging } = state;
  const { seconds, notes } = useNotifier(props.figures);
  const hours = scale.hoursLeftAt(value, seconds);
  const returnLabel = tr('上次读到的位置', 'Last reading position');

  const panel = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (!isDragging) return undefined;
    // In the overlay, since the panel's place cuts off whatever leaves it.
    return context.overlay?.insert(<DragPreview state={state} above={panel.current!.getBoundingClientRect()} />);
  }, [context, state, isDragging]);

  return (
    <div ref={panel} className={styles.panel} data-testid="progress-panel">
      <div className={styles.figures}>
        <Figure
          value={`${Math.round(scale.textShareAt(value) * 100)}%`}
          caption={
            hours === undefined
              ? tr('阅读进度', 'Reading progress')
              : tr(`约${hours}小时后读完`, `About ${hours}h remaining`)
          }
        />
        <Figure value={formatReadingDurationCompact(seconds, isEnglish)} caption={tr('阅读时长', 'Time read')} />
        <Figure value={notes === undefined ? '—' : tr(`${notes}条`, `${notes}`)} caption={tr('笔记', 'Notes')} />
      </div>
      <PillSlider
        testId="progress-slider"
        label={tr('进度', 'Progress')}
        value={value}
        valueText={placeText(scale, value)}
        step={scale.pages === undefined ? 0.01 : 1 / Math.max(scale.pages - 1, 1)}
        leading={<Icon name="chevron-left" size={22} />}
        trailing={<Icon name="chevron-right" size={22} />}
        marker={marker === undefined ? undefined : { value: marker, label: returnLabel, onTap: () => state.goBack() }}
        onChangeStart={(fraction) => state.start(fraction)}
        onChanged={(fraction) => state.move(fraction)}
        onChangeEnd={(fraction) => state.finish(fraction)}
        onCancel={() => state.cancel()}
      />
      <p className={styles.hint}>{state.returned && <span data-testid="progress-previous-hint">{returnLabel}</span>}</p>
      <div className={styles.buttons}>
        <button type="button" data-testid="progress-reading-detail" onClick={props.onOpenDetails}>
          {tr('阅读明细', 'Reading details')}
        </button>
        <button type="button" data-testid="progress-auto-page" onClick={props.onToggleAutoPage}>
          {autoPageLabel(context, props.autoPaging)}
        </button>
      </div>
    </div>
  );
}

function placeText(scale: BookScale, value: number): string {
  return scale.pages === undefined ? `${Math.round(value * 100)}%` : `${scale.pageAt(value)} / ${scale.pages}`;
}

function Figure({ value, caption }: { readonly value: string; readonly caption: string }) {
  const runs = value.match(/\d+(?:\.\d+)?|\D+/g) ?? [];
  return (
    <p className={styles.figure}>
      <span className={styles.value}>
        {runs.map((run, index) => (/^[\d—]/.test(run) ? run : <small key={index}>{run}</small>))}
      </span>
      {caption}
    </p>
  );
}

function DragPreview({ state, above }: { readonly state: ProgressState; readonly above: DOMRect }) {
  const { tr } = useViewContext();
  const { scale, value } = useNotifier(state);
  const chapter = scale.isEndPageAt(value) ? tr('阅读明细', 'Reading details') : scale.chapterAt(value);
  return (
    // The overlay is read aloud as it changes, which would be at every step of the finger.
    <div
      className={styles.preview}
      style={{ left: above.left + above.width / 2, '--panel-top': `${above.top}px` }}
      aria-hidden="true"
      data-testid="progress-drag-preview"
    >
      {placeText(scale, value)}
      {chapter && (
        <p className={styles.chapter} dir="auto">
          {chapter}
        </p>
      )}
    </div>
  );
}
