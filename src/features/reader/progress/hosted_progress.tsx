import { useNotifier, useOwned } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import type { ReaderChromeProps } from '../bars/reader_chrome.tsx';
import { showReadingDetail } from '../details/end_detail_page.tsx';
import { ReaderInlinePanelSurface } from '../panels/inline_panel_surface.tsx';
import { BookFigures } from './book_figures.ts';
import { BookScale, chapterMarks } from './book_scale.ts';
import { ProgressPanel } from './progress_panel.tsx';

/** The progress panel, joined to the screen. The end-of-book page counts as the book's last one. */
export function HostedProgress({ screen, theme }: ReaderChromeProps) {
  const context = useViewContext();
  const { engine, scope } = screen;
  const place = useNotifier(screen.place);
  const { toc, pages } = useNotifier(screen.contents);
  const end = useNotifier(screen.end);
  const autoPage = useNotifier(screen.autoPage);
  useNotifier(engine.pageVersion);
  const figures = useOwned(() => new BookFigures(screen.reading, scope));

  const bodyPages = engine.bookPageTotal;
  const totalPages = bodyPages === undefined ? undefined : bodyPages + engine.trailingPageCount;
  const scale = new BookScale({
    fraction: place.fraction,
    chapterTitle: place.chapterTitle ?? '',
    bodyPages,
    totalPages,
    currentPage: end.isShown ? totalPages : engine.currentBookPage,
    fractionChapters: chapterMarks(toc, engine.tocFractions),
    pageChapters: chapterMarks(toc, pages),
  });

  return (
    <ReaderInlinePanelSurface themeColor={theme} testId="progress-inline-panel">
      <ProgressPanel
        scale={scale}
        figures={figures}
        onOpenDetails={() => void showReadingDetail(context, screen)}
        autoPaging={autoPage.isRunning}
        onToggleAutoPage={() => autoPage.toggle()}
        onSeekFraction={(fraction) => {
          end.leave();
          void place.goToFraction(fraction);
        }}
        onSeekPage={(page) => {
          if (page > engine.bookPageTotal!) return void end.show();
          end.leave();
          void engine.goToBookPage(page);
        }}
      />
    </ReaderInlinePanelSurface>
  );
}
