import {
  type ReactNode,
  type Ref,
  useCallback,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useMemo,
  useRef,
} from 'react';
import { useOwned } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import type { ReaderEngine } from '../reader_engine.ts';
import { preventFling } from './fingers/prevent_fling.ts';
import { showFootnoteSheet } from './footnote_sheet.tsx';
import { pageCanvas } from './page_canvas.ts';
import { PageSurface } from './page_surface.tsx';
import { PageText } from './page_text.tsx';
import type { ReaderInteractionLayer, ReaderSelectionHandler } from './reader_interaction.ts';
import styles from './reader_view.module.css';
import type { ReaderViewHost } from './reader_view_host.ts';
import { ReaderViewState } from './reader_view_state.ts';
import { ScrollReaderView } from './scroll_reader_view.tsx';
import { TurnButton } from './turn_button.tsx';
import { type KeyPress, useKeys } from './use_keys.ts';
import { type PointerListener, scrollsSideways, usePointers } from './use_pointers.ts';

export interface ReaderViewProps {
  readonly engine: ReaderEngine;
  readonly ref?: Ref<ReaderViewHandle>;
  /** Lies around the text, for bookmarks and selections. */
  readonly interactionLayer?: ReaderInteractionLayer;
  readonly onToggleBookmark?: (() => Promise<void>) | undefined;
  /** The page on view has a bookmark. */
  readonly bookmarked?: boolean;
  /** Bars lie over the text. */
  readonly underBars?: boolean;
  readonly onSelectionAction?: ReaderSelectionHandler | undefined;
  /** Leaves the reader; absent: as the system's Back does. */
  readonly onExit?: (() => void) | undefined;
  /** The reader went past the book's last page. */
  readonly onReachEnd?: (() => void) | undefined;
  /** The page after the last one. What scrolls in it leaves other movements to the view: `touch-action: pan-y`. */
  readonly endDetailPage?: ReactNode;
  /** Loads what the end page shows. */
  readonly onPrepareEndDetail?: (() => Promise<void>) | undefined;
  readonly onEndDetailChanged?: ((isShown: boolean) => void) | undefined;
}

/** What the screen around the view can ask of it. */
export interface ReaderViewHandle {
  /** Jumps to the end page. False without one, while the text scrolls and until the book's pages are counted. */
  goToEndPage(): Promise<boolean>;
  /** Leaves the end page at once. */
  resetEndPage(): void;
  /** Turns back from the end page. */
  returnFromEndPage(): Promise<void>;
}

/** Shows an open book's pages, or its text as a flow, and turns them. Fills what lies around it. */
export function ReaderView(props: ReaderViewProps) {
  const { engine, endDetailPage, onExit, onReachEnd, onPrepareEndDetail, onEndDetailChanged } = props;
  const context = useViewContext();
  const host: ReaderViewHost = {
    exit: onExit ?? (() => context.navigator.back()),
    showFootnote: (text) => void showFootnoteSheet(context, text),
    hasEndPage: endDetailPage !== undefined,
    onReachEnd,
    onPrepareEndDetail,
    onEndDetailChanged,
  };
  const latest = useRef(host);
  useLayoutEffect(() => {
    latest.current = host;
  });
  const state = useOwned(() => new ReaderViewState(engine, pageCanvas(), latest));
  const { endPage } = state;
  useImperativeHandle(
    props.ref,
    () => ({
      goToEndPage: () => endPage.goTo(),
      resetEndPage: () => endPage.leave(),
      returnFromEndPage: () => state.returnFromEndPage(),
    }),
    [state, endPage],
  );

  const Layer = props.interactionLayer;
  const around = (text: ReactNode) =>
    Layer ? (
      <Layer
        engine={engine}
        scroll={state.isFlowing}
        bookmarked={props.bookmarked ?? false}
        underBars={props.underBars ?? false}
        onPullBookmark={props.onToggleBookmark}
        onSelectionAction={props.onSelectionAction}
        onInteraction={(isSelecting) => state.setSelecting(isSelecting)}
        onTake={(position, target) => state.take(position, target)}
      >
        {text}
      </Layer>
    ) : (
      text
    );

  if (state.isFlowing) {
    return around(
      <ScrollReaderView
        engine={engine}
        pullBookmark={props.onToggleBookmark !== undefined}
        host={latest}
        isSelecting={() => state.isSelecting}
      />,
    );
  }
  return (
    <PagedInput state={state}>
      {endPage.isMounted && endDetailPage !== undefined && (
        <div
          ref={(element) => endPage.attach(element ?? undefined)}
          className={styles.endPage}
          inert={!state.isEndPageLive}
          data-testid="reader-end-page"
        >
          {endDetailPage}
        </div>
      )}
      <TurnButton to="prev" view={state} />
      <div className={styles.layer} inert={endPage.isShown}>
        {around(<PageSurface view={state} />)}
        {/* Whoever turns back from the end page is told the last one anew. */}
        <PageText key={String(endPage.isShown)} engine={engine} />
        <TurnButton to="next" view={state} />
      </div>
    </PagedInput>
  );
}

/** Gives the state what fingers and keys do on the children. */
function PagedInput({ state, children }: { readonly state: ReaderViewState; readonly children: ReactNode }) {
  const area = useRef<HTMLDivElement>(null);
  const pointers = useMemo((): PointerListener => {
    const { gestures, endPage } = state;
    return {
      down: (point, target) => gestures.down(point, endPage.isShown && scrollsSideways(target, area.current!)),
      move: (point) => gestures.move(point),
      up: (point) => gestures.up(point),
      cancel: (pointer) => gestures.cancel(pointer),
    };
  }, [state]);
  usePointers(area, pointers);
  useEffect(() => preventFling(area.current!, () => state.gestures.isSideways), [state]);
  useKeys(
    area,
    useCallback((press: KeyPress) => state.pressKey(press), [state]),
  );
  return (
    <div ref={area} className={styles.view} data-testid="reader-view">
      {children}
    </div>
  );
}
