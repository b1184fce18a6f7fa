/*
 * Chooses between three outcomes: a card of recent books, a row of level buttons, or nothing.
 * Recent books win whatever the level is; the buttons appear when there are none and the level is
 * undefined. The library is handed to useNotifier only while the view isn't covered, so page turns
 * in a reader on top don't redraw the card.
 */
import { CoreScope } from '../../../app/core_scope.ts';
import { openLibraryBook } from '../../../app/open_library_book.ts';
import { chipLabelFor, discoverLevels } from '../../../data/catalog/discover_level.ts';
import { importedBookAuthorForDisplay } from '../../../data/import/import_messages.ts';
import { ReadingTimeTracker } from '../../../data/reading/reading_time_tracker.ts';
import { recentReads, todayMinutesFor } from '../../../data/reading/recent_reads.ts';
import { ContinueReadCard } from '../../../ui/books/continue_read_card.tsx';
import { useNotifier } from '../../../ui/use_notifier.ts';
import { useToday } from '../../../ui/use_today.ts';
import { useCovered, useViewContext } from '../../../ui/view_context.ts';
import styles from './home.module.css';

/** Leads back into the books being read; without any, asks a learner who has no level for one. */
export function ReadingCard({ lang, level }: { readonly lang: string; readonly level: number | undefined }) {
  const context = useViewContext();
  const { library, session, preferences, bookRepository, learningProfile } = CoreScope.of(context);
  // Every page turn changes the library.
  useNotifier(useCovered() ? undefined : library);
  // Hooks must run in the same order on every render, so this one stands before the early returns
  // although just the book card uses the day.
  const today = useToday();
  const books = recentReads(library).slice(0, 5);

  if (books[0]) {
    // The minutes are those of the first book for the present user. Its bookId is the key where it
    // has one, otherwise its own id.
    const daily = ReadingTimeTracker.readDaily(preferences, books[0].bookId ?? books[0].id, session.localScope.userId);
    return (
      <ContinueReadCard
        books={books}
        todayMinutes={todayMinutesFor(daily, today)}
        resolver={bookRepository.resolveUrl}
        headers={bookRepository.authHeaders}
        authorOf={({ author }) => importedBookAuthorForDisplay(author, context.isEnglish)}
        onOpen={(book) => openLibraryBook(context, book)}
      />
    );
  }
  // The level comes from the parent, not from the profile read above. After a tap has saved one,
  // the buttons go away when the parent passes it down.
  if (level !== undefined) return null;
  return (
    <section className={styles.start} data-testid="home-start">
      <h2>{context.tr('选一本适合你的书，开始读原著', 'Choose a book to start reading')}</h2>
      <div>
        {discoverLevels.map((entry) => (
          <button
            key={entry.level}
            type="button"
            onClick={() => void learningProfile.save(lang, { level: entry.level })}
          >
            {chipLabelFor(entry, { english: context.isEnglish })}
          </button>
        ))}
      </div>
    </section>
  );
}
