/*
 * Connects the contents and search panels to the state of the reader screen. HostedContents
 * subscribes to the screen's notifiers, passes their values down as plain props and turns taps
 * into jumps in the book. showBookSearch opens the search alone in a sheet, using the same search
 * controller, so both places show the same query and hits.
 */
import { showVunaPanelSheet } from '../../../ui/layers/panel_sheet.tsx';
import { useNotifier, useSelected } from '../../../ui/use_notifier.ts';
import type { ViewContext } from '../../../ui/view_context.ts';
import type { ReaderChromeProps } from '../bars/reader_chrome.tsx';
import { ReaderInlinePanelSurface } from '../panels/inline_panel_surface.tsx';
import { ReaderPanelStyle } from '../panels/reader_panel_style.ts';
import type { ReaderPageState } from '../reader_page_state.ts';
import styles from './toc_panel.module.css';
import { SearchPanel, TocPanel } from './toc_panel.tsx';

/** The contents panel, joined to the screen. */
export function HostedContents({ screen, theme }: ReaderChromeProps) {
  const { engine, place, closePanelAndGo } = screen;
  const { toc, pages } = useNotifier(screen.contents);
  const bookmarks = useNotifier(screen.contentsBookmarks);
  const currentTocId = useSelected(place, () => place.tocIndex);
  // The page number is read from the engine itself; pageVersion serves as the signal to read it
  // again.
  const currentPage = useSelected(engine.pageVersion, () => engine.currentBookPage);

  // While canToggle is false the toggle is passed as undefined, for which ContentsList draws no
  // row of the current position.
  return (
    <ReaderInlinePanelSurface themeColor={theme} testId="toc-inline-panel">
      <TocPanel
        entries={toc}
        tocPages={pages}
        currentTocId={currentTocId}
        currentPage={currentPage}
        onSelectEntry={({ href }) => closePanelAndGo(() => engine.goToHref(href))}
        bookmarks={bookmarks.rows}
        addedBookmarkId={bookmarks.addedId}
        onToggleBookmark={bookmarks.canToggle ? bookmarks.toggle : undefined}
        onOpenBookmark={({ cfi }) => screen.goToAnnotation(cfi)}
        search={screen.search}
        onSearchResult={({ cfi }) => screen.goToSearchHit(cfi)}
      />
    </ReaderInlinePanelSurface>
  );
}

/** The search without the contents, in a sheet as high as the screen. */
export function showBookSearch(context: ViewContext, screen: ReaderPageState): void {
  // Read once on opening: a sheet that is already open keeps this theme.
  const theme = screen.scope.readerSettings.settings.themeColor;
  void showVunaPanelSheet(
    context,
    ({ route }) => (
      <ReaderInlinePanelSurface themeColor={theme} className={styles.sheet}>
        <SearchPanel
          search={screen.search}
          onCancel={() => route.close()}
          onSearchResult={({ cfi }) => {
            // The sheet covers the whole screen, so it has to close for the hit to be seen.
            route.close();
            screen.goToSearchHit(cfi);
          }}
        />
      </ReaderInlinePanelSurface>
    ),
    { label: context.tr('全文搜索', 'Search in book'), background: ReaderPanelStyle.surface(theme), extents: [1] },
  );
}
