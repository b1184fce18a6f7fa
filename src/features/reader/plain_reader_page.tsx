import { useEffect } from 'react';
import { cssColor } from '../../common/color.ts';
import { ReaderView } from '../../engine/reader/views/reader_view.tsx';
import { loadSkiaInBrowser } from '../../skia/load_in_browser.ts';
import { IconButton } from '../../ui/controls/buttons.tsx';
import { showVunaToast } from '../../ui/layers/vuna_toast.tsx';
import { ErrorState } from '../../ui/pages/error_state.tsx';
import { useOwned } from '../../ui/use_notifier.ts';
import { useBackHandler, useViewContext } from '../../ui/view_context.ts';
import { OpeningSpinner, skippedChapterText } from './opening_notices.tsx';
import { useFocusReturn } from './panels/use_focus_return.ts';
import styles from './plain_reader_page.module.css';
import { type BookToRead, PlainReaderState } from './plain_reader_state.ts';
import { ReaderInteractionLayer } from './selection/interaction_layer.tsx';

/** A book on the whole screen with nothing but a way back. */
export function PlainReaderPage({ book }: { readonly book: BookToRead }) {
  const context = useViewContext();
  const state = useOwned(
    () => new PlainReaderState(book, loadSkiaInBrowser, context.colors.brightness === 'dark', context.isEnglish),
  );
  useEffect(() => {
    void state.open();
  }, [state]);
  useEffect(() => {
    return state.engine.events.listen(({ kind }) => {
      if (kind === 'sectionSkipped') showVunaToast(context, skippedChapterText(context));
    });
  }, [state, context]);
  useBackHandler((cause) => {
    const hidesBar = cause === 'escape' && state.showsBars;
    if (hidesBar) state.engine.requestUiToggle();
    return hidesBar;
  });

  const showsBar = state.showsBars || state.phase === 'failed';
  useFocusReturn(showsBar, 'reader-back');
  const { pageColor, textColor } = state.engine.paintSpec;
  return (
    <div
      className={styles.page}
      style={{ background: cssColor(pageColor), color: cssColor(textColor) }}
      data-testid="reader"
      data-phase={state.phase}
    >
      <ReaderView engine={state.engine} interactionLayer={ReaderInteractionLayer} underBars={showsBar} />
      {state.phase === 'opening' && <OpeningSpinner />}
      {state.phase === 'failed' && (
        <div className={styles.failed}>
          <ErrorState message={context.tr('无法打开这本书', 'Could not open this book')} onRetry={() => state.open()} />
        </div>
      )}
      <header className={styles.bar} data-shown={showsBar} inert={!showsBar}>
        <IconButton
          icon="back"
          tooltip={context.tr('返回', 'Back')}
          testId="reader-back"
          onTap={() => context.navigator.back()}
        />
        <h1>{state.title}</h1>
      </header>
    </div>
  );
}
