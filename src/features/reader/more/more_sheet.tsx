import { openBookDetail, showGroupDialog } from '../../../app/routes.tsx';
import { importedBookAuthorForDisplay } from '../../../data/import/import_messages.ts';
import { ratingFrom } from '../../../data/library/book_detail.ts';
import { canShare } from '../../../platform/share.ts';
import { showVunaPanelSheet } from '../../../ui/layers/panel_sheet.tsx';
import { useNotifier } from '../../../ui/use_notifier.ts';
import { useViewContext, type ViewContext } from '../../../ui/view_context.ts';
import { showBookSearch } from '../contents/hosted_contents.tsx';
import type { ReaderPageState } from '../reader_page_state.ts';
import { MorePanel } from './more_panel.tsx';
import type { CatalogBook } from './more_state.ts';

export function showMoreSheet(context: ViewContext, screen: ReaderPageState): void {
  screen.cards.close();
  let wantsTranslation = false;
  void showVunaPanelSheet(
    context,
    () => <HostedMore opener={context} screen={screen} onTranslation={() => (wantsTranslation = true)} />,
    {
      label: context.tr('更多设置', 'More settings'),
      handle: true,
      maxExtent: 0.9,
      // One panel slides up only when the other has gone down.
      onGone: () => wantsTranslation && screen.reading.isCurrent() && screen.bars.openPanel('translation'),
    },
  );
}

interface HostedMoreProps {
  /** Outlives the sheet, and so opens what follows it. */
  readonly opener: ViewContext;
  readonly screen: ReaderPageState;
  readonly onTranslation: () => void;
}

function HostedMore({ opener, screen, onTranslation }: HostedMoreProps) {
  const context = useViewContext();
  const { scope, reading, bars, bookActions } = screen;
  const autoPage = useNotifier(screen.autoPage);
  const isReady = useNotifier(screen.situation.ready).value;
  const hasDetail = reading.book !== undefined && !scope.library.localOnly;
  // In the same step as the tap: browsers share, and show a keyboard, only then.
  const closeAnd = (act: () => unknown) => () => {
    context.route.close();
    act();
  };
  const chooseList = () =>
    showGroupDialog(opener, scope.library, {
      allowUngroup: false,
      title: opener.tr('添加到书单', 'Add to list'),
      newGroupLabel: opener.tr('＋ 新建书单', '＋ New list'),
    });
  return (
    <MorePanel
      book={{
        title: reading.title,
        author: importedBookAuthorForDisplay(reading.book?.author ?? '', context.isEnglish),
        coverUrl: reading.book?.coverUrl ?? '',
        resolver: scope.bookRepository.resolveUrl,
        headers: scope.bookRepository.authHeaders,
      }}
      catalog={catalogBookOf(screen, context)}
      onOpenDetail={hasDetail ? closeAnd(() => openBookDetail(opener, reading.bookKey)) : undefined}
      settings={scope.readerSettings}
      appSettings={scope.appSettings}
      autoPageRunning={autoPage.isRunning}
      actions={{
        translation: closeAnd(onTranslation),
        auto: closeAnd(() => autoPage.toggle()),
        bookmark: isReady ? closeAnd(() => screen.bookmarks.add()) : undefined,
        'book-list': reading.book && closeAnd(() => bookActions.addToList(chooseList)),
        share: reading.book && canShare() ? closeAnd(() => bookActions.share()) : undefined,
        search: isReady ? closeAnd(() => showBookSearch(opener, screen)) : undefined,
        notes: closeAnd(() => bars.togglePanel('notes')),
      }}
    />
  );
}

function catalogBookOf(
  { scope, reading, place, rating }: ReaderPageState,
  sheet: ViewContext,
): CatalogBook | undefined {
  if (!reading.book || reading.imported || scope.library.localOnly) return undefined;
  return {
    progressAllowsRating: place.fraction >= ratingFrom,
    rating: rating.mine,
    loadDetail: () => scope.bookRepository.getBook(reading.bookKey),
    onRatingFound: (found) => (rating.mine = found),
    submitRating: (choice) => rating.submit(choice, sheet),
  };
}
