import { useEffect, useLayoutEffect } from 'react';
import { cssColor } from '../../common/color.ts';
import { ReaderView } from '../../engine/reader/views/reader_view.tsx';
import { readerThemeColors } from '../../engine/settings/reader_options.ts';
import { afterNextFrame } from '../../platform/frame_clock.ts';
import { loadSkiaInBrowser } from '../../skia/load_in_browser.ts';
import { EmptyNote } from '../../ui/pages/empty_note.tsx';
import { ErrorState } from '../../ui/pages/error_state.tsx';
import { PageScaffold } from '../../ui/pages/page_scaffold.tsx';
import { useSystemBarColor } from '../../ui/palette_scope.tsx';
import { useNotifier, useOwned, useSelected } from '../../ui/use_notifier.ts';
import { useViewContext } from '../../ui/view_context.ts';
import { ReaderChrome } from './bars/reader_chrome.tsx';
import { CardLayer } from './cards/card_layer.tsx';
import { EndDetailPage } from './details/end_detail_page.tsx';
import { deviceControls } from './device/reader_device.ts';
import { OpeningSpinner } from './opening_notices.tsx';
import styles from './reader_page.module.css';
import { type ReaderPageProps, ReaderPageState } from './reader_page_state.ts';
import { ReaderInteractionLayer } from './selection/interaction_layer.tsx';

interface ScreenProps {
  readonly screen: ReaderPageState;
}

/** The screen on which a book is read. It only lays the layers, and a turn draws none of them anew. */
export function ReaderPage(props: ReaderPageProps) {
  const context = useViewContext();
  const screen = useOwned(
    () => new ReaderPageState(context, props, { device: deviceControls(), loadTextLibrary: loadSkiaInBrowser }),
  );
  // Before the other effects: the screen's own answer to Back is to be asked last.
  useLayoutEffect(() => screen.start(), [screen]);
  const phase = useSelected(screen.opening, () => screen.opening.phase);

  if (screen.owner.hasEnded) return <ReadingPaused />;
  return (
    <div className={styles.page} data-testid="reader" data-phase={phase}>
      {phase === 'failed' ? <OpenFailed screen={screen} /> : <Layers screen={screen} isReady={phase === 'reading'} />}
      <Status screen={screen} />
    </div>
  );
}

function Layers({ screen, isReady }: ScreenProps & { readonly isReady: boolean }) {
  const { bars, cards, scope } = screen;
  const theme = useSelected(scope.readerSettings, () => scope.readerSettings.settings.themeColor);
  const sidebarWidth = useSelected(bars, () => bars.sidebarWidth);
  const isCovered = useSelected(bars, () => bars.blocksPage);
  const hasCard = useSelected(cards, () => cards.card !== undefined);
  const { pageColor, textColor } = readerThemeColors[theme];
  useSystemBarColor(pageColor);
  return (
    <div
      className={styles.layers}
      style={{ '--page-color': cssColor(pageColor), '--text-color': cssColor(textColor) }}
      data-testid="reader-system-ui-style"
    >
      <div
        className={styles.text}
        style={{ right: sidebarWidth }}
        data-ready={isReady}
        inert={!isReady || isCovered || hasCard}
      >
        <Text screen={screen} />
      </div>
      {!isReady && <OpeningSpinner />}
      <ReaderChrome screen={screen} theme={theme} />
      <CardLayer host={cards} bars={bars} />
    </div>
  );
}

function Text({ screen }: ScreenProps) {
  const { engine, end, exit, bars, bookmarks } = screen;
  const barsShown = useSelected(bars, () => bars.shown);
  const isCovered = useSelected(bars, () => bars.blocksPage);
  const isUnderBars = useSelected(bars, () => bars.guardsText);
  const isBookmarked = useSelected(bookmarks, () => bookmarks.visible !== undefined);
  return (
    <ReaderView
      ref={end.view}
      engine={engine}
      interactionLayer={ReaderInteractionLayer}
      bookmarked={isBookmarked && !isCovered}
      underBars={isUnderBars}
      onToggleBookmark={barsShown ? undefined : bookmarks.togglePage}
      onSelectionAction={screen.selectionActions.run}
      onExit={exit}
      onReachEnd={end.reach}
      endDetailPage={<EndDetailPage screen={screen} />}
      onPrepareEndDetail={end.prepare}
      onEndDetailChanged={end.onShownChanged}
    />
  );
}

function Status({ screen }: ScreenProps) {
  const { lastHitText } = useNotifier(screen.cards);
  return (
    <p hidden data-testid="reader-status">
      {useNotifier(screen.opening).status}
      {lastHitText && ` · 最近命中: ${lastHitText}`}
    </p>
  );
}

function OpenFailed({ screen: { reading, opening } }: ScreenProps) {
  const { tr } = useViewContext();
  return (
    <PageScaffold title={reading.title}>
      <ErrorState alone message={tr('无法打开这本书', 'Could not open this book')} onRetry={() => opening.open()} />
    </PageScaffold>
  );
}

function ReadingPaused() {
  const { tr, navigator, route } = useViewContext();
  useEffect(() => afterNextFrame(() => route.closing || navigator.popThrough(route.name)), [navigator, route]);
  return (
    <PageScaffold title={tr('阅读已暂停', 'Reading paused')}>
      <EmptyNote text={tr('登录状态已变更，请重新打开书籍', 'Your session changed. Reopen the book.')} />
    </PageScaffold>
  );
}
