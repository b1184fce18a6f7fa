/*
 * Shows a catalogue book's page from a `BookDetailState` that lives with the component. Until a
 * detail is there, the page is a loading sign or an error with a retry; then the sections and
 * buttons take over. Taps go to the state's methods, and their results come back as notifications.
 * What depends on the library is selected from it separately, because the state doesn't announce
 * those changes.
 */
import { CoreScope } from '../../../app/core_scope.ts';
import { openBrowse } from '../../../app/routes.tsx';
import { clamp } from '../../../common/clamp.ts';
import { FilledButton, IconButton, SecondaryActionButton } from '../../../ui/controls/buttons.tsx';
import { ErrorState } from '../../../ui/pages/error_state.tsx';
import { LoadingState } from '../../../ui/pages/loading_state.tsx';
import { useOwned, useSelected } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { BookDetailState } from './book_detail_state.ts';
import { BookIntro, BookStats, BookTags, RelatedBooks } from './book_sections.tsx';
import { loadErrorText } from './detail_error_texts.ts';
import { continueLabel, CoverBlock, DetailLayout } from './detail_layout.tsx';
import { RatingCard } from './rating_controls.tsx';

export function CatalogBookBody({ bookId }: { readonly bookId: string }) {
  const context = useViewContext();
  const { tr } = context;
  // The factory ties the state to this component; making it starts the load, so nothing else has
  // to.
  const state = useOwned(() => new BookDetailState(context, bookId));
  // Selects the one answer this part needs from the library, not the whole of it, which changes
  // with each page turned.
  const canRate = useSelected(CoreScope.of(context).library, () => state.canRate);
  const { value: detail, error } = state.detail;
  // The value is asked for before the error, so a page that has its book keeps showing it even
  // when an error is present.
  if (!detail) {
    return (
      <DetailLayout>
        {error === undefined ? (
          <LoadingState />
        ) : (
          <ErrorState alone message={loadErrorText(context, error)} onRetry={state.load} retryTestId="error-retry" />
        )}
      </DetailLayout>
    );
  }

  // The list by the same author can include this book, which is filtered out below. That is why
  // its section asks for more than one entry.
  const { book, sameAuthor, similar } = detail;
  // An empty description in the detail is kept as it is; the summary's text steps in only for a
  // missing one. If nothing is left after trimming, the card is left out.
  const description = (detail.description ?? book.description).trim();
  // Handed on only when there is an `authorId`, since the browse page is opened with it.
  const openAuthor = () => openBrowse(context, { title: book.authorName || book.author, author: book.authorId });
  return (
    <DetailLayout
      barActions={<IconButton icon="share" tooltip={tr('分享', 'Share')} testId="book-share" onTap={state.share} />}
      coverBlock={
        <CoverBlock book={book} authorLine={book.authorLine} onAuthor={book.authorId ? openAuthor : undefined} />
      }
      buttons={<Buttons state={state} />}
    >
      <BookStats book={book} />
      <BookTags book={book} />
      {description !== '' && <BookIntro text={description} />}
      <RatingCard myRating={state.myRating} canRate={canRate} onRate={state.rate} />
      {sameAuthor.length > 1 && (
        <RelatedBooks
          title={tr('同作者作品', 'By the same author')}
          books={sameAuthor.filter(({ id }) => id !== book.id)}
        />
      )}
      <RelatedBooks title={tr('同难度推荐', 'Similar difficulty')} books={similar} />
    </DetailLayout>
  );
}

function Buttons({ state }: { readonly state: BookDetailState }) {
  const context = useViewContext();
  const { tr } = context;
  const { library } = CoreScope.of(context);
  const onShelf = useSelected(library, () => state.onShelf);
  // Selecting the finished label and not the raw place means that 0.501 and 0.504 give the same
  // text, 50%.
  const readLabel = useSelected(library, () => continueLabel(context, state.progress));
  const { downloading, downloadFraction } = state;
  // Undefined stays undefined, which gives the label without a number. Otherwise the fraction is
  // held between 0 and 1 first, so 0.456 reads 46% and 1.02 reads 100%.
  const percent = downloadFraction === undefined ? undefined : Math.round(clamp(downloadFraction, 0, 1) * 100);
  const downloadLabel =
    percent === undefined ? tr('下载中', 'Downloading') : tr(`下载 ${percent}%`, `Downloading ${percent}%`);
  return (
    <>
      <SecondaryActionButton
        label={onShelf ? tr('移出书架', 'Remove from bookshelf') : tr('加入书架', 'Add to bookshelf')}
        testId="detail-add-shelf"
        onTap={state.shelfBusy ? undefined : state.toggleShelf}
      />
      <FilledButton
        label={downloading ? downloadLabel : (readLabel ?? tr('开始阅读', 'Start reading'))}
        busy={downloading}
        testId="detail-read"
        onTap={state.startReading}
      />
    </>
  );
}
