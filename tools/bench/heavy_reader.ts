/*
 * Simulates ten years of reading, day by day, through the app's stores and returns what they hold
 * as plain key-value pairs. Each day moves the clock, reads, then tops up sampled books, words and
 * notes to the share due by then; bookmarks, excerpts, the shelf and the reading times follow once
 * the real clock is back. The clock is the global Date, so other code running in the same process
 * meanwhile gets simulated dates too. The seed fixes the random draws, but not the book keys,
 * which are fresh UUIDs.
 */
import { dayKey } from '../../src/common/format/format_date.ts';
import { LocalShelfEntry } from '../../src/data/library/local_shelf_entry.ts';
import { LocalBookmarkStore } from '../../src/data/notes/local_bookmark_store.ts';
import { NoteRepository } from '../../src/data/notes/note_repository.ts';
import { ReadingLearningStore } from '../../src/data/reading/reading_learning_store.ts';
import { dailyPrefix, totalPrefix } from '../../src/data/reading/reading_time.ts';
import { ServiceConnection } from '../../src/data/testing/service_connection.ts';
import { LocalExcerptStore } from '../../src/data/vocab/local_excerpt_store.ts';
import { LocalVocabRepository } from '../../src/data/vocab/local_vocab_repository.ts';
import { VocabDraft } from '../../src/data/vocab/vocab_draft.ts';
import { WordTranslationActivityStore } from '../../src/data/vocab/word_translation_activity.ts';
import type { PreferenceValue } from '../../src/platform/storage/preferences.ts';
import { seededRandom } from '../fuzz/mutate.ts';

const days = 3650;
const wholeBooks = 60;
const books = 1000;
const shelved = 300;
const words = 20_000;
const notes = 5000;

/** A novel of some 100,000 words. */
const sections = 40;
const paragraphs = 75;

export interface StoredYears {
  readonly preferences: readonly (readonly [string, PreferenceValue])[];
  readonly records: readonly (readonly [string, string])[];
  readonly lastBook: string;
}

/** Lives ten years of a heavy reader with the app's own stores, in memory, and gives what they have kept. */
export async function liveTenYears(seed: number): Promise<StoredYears> {
  const random = seededRandom(seed);
  const { device, session } = new ServiceConnection();
  const owner = session.localScope.userId!;
  const store = new ReadingLearningStore({ localOnly: true, session, storage: device });
  const vocabulary = new LocalVocabRepository(session, device);
  const lookups = new WordTranslationActivityStore(session, device);
  const noteBook = new NoteRepository(device, session);
  const times = new Map<string, Record<string, number>>();
  // In a CFI even steps are elements and odd ones text: section 1, paragraph 2 gives /6/10 and a
  // last element step of 8. Each call draws a random number, even where only the block is used, so
  // one call more or less shifts all later draws.
  const range = (section: number, paragraph: number) => ({
    block: `epubcfi(/6/${2 * section + 8}!/4/2[c${section}]/${2 * paragraph + 4}/1:0)`,
    start: 0,
    end: 40 + random(300),
  });
  const read = async (bookKey: string, from: number, count: number) => {
    const shown = Array.from({ length: count }, (_, i) =>
      range(Math.floor((from + i) / paragraphs), (from + i) % paragraphs),
    );
    await store.ensureRound({
      bookKey,
      serverBookId: undefined,
      title: `Book ${bookKey}`,
      language: 'en',
      level: 3,
      cefr: '',
      wordCount: 0,
    });
    await store.recordRead(bookKey, shown, 1200);
    await store.recordTranslation(
      bookKey,
      shown.filter(() => random(10) === 0),
      'sentence',
    );
    // A second entry for the same day would replace the first, not add to it. The loop below reads
    // a book at most once a day.
    const daysOfBook = times.get(bookKey) ?? {};
    times.set(bookKey, { ...daysOfBook, [dayKey(new Date())]: 1200 });
  };

  let novel = '';
  // The whole novels count towards the 1000 books, so sampling starts only when more than 60 are
  // due, after some 219 days.
  let sampled = wholeBooks;
  let [savedWords, savedNotes] = [0, 0];
  const perNovel = days / wholeBooks;
  // 3650 days for 60 novels are 60.83 each; rounded down to 60, that makes 50 of the 3000
  // paragraphs a day. On a 61st day nothing is left to read.
  const perDay = Math.ceil((sections * paragraphs) / Math.floor(perNovel));
  const end = Date.now();
  for (let day = 0; day < days; day++) {
    setClock(end - (days - day) * 86_400_000);
    const dayOfNovel = Math.floor(day % perNovel);
    if (dayOfNovel === 0 || novel === '') novel = `imp_${crypto.randomUUID()}`;
    const from = dayOfNovel * perDay;
    if (from < sections * paragraphs) await read(novel, from, Math.min(perDay, sections * paragraphs - from));
    for (; sampled < books * ((day + 1) / days); sampled++) await read(`imp_${crypto.randomUUID()}`, 0, 20);
    // On the first day 5.48 words are due, so six are saved; on the last day the share is exactly
    // 1 and the total 20,000.
    for (; savedWords < words * ((day + 1) / days); savedWords++) {
      const surface = wordOf(savedWords);
      const contextSentence = `It was the best of times, it was the worst of times, and it was ${surface} as well.`;
      const contextCfi = range(dayOfNovel % sections, savedWords % paragraphs).block;
      await lookups.record({ surface, sourceLang: 'en' });
      await vocabulary.add(
        new VocabDraft({ surface, gloss: '一个词的中文意思', bookId: novel, contextSentence, contextCfi }),
      );
    }
    for (; savedNotes < notes * ((day + 1) / days); savedNotes++) {
      const quote =
        'A passage of some length, as readers select them when they want to remember what an author has said so well.';
      await noteBook.add(
        novel,
        '读到这里的时候想到的几句话，写下来以后再看。'.repeat(2),
        range(1, savedNotes % paragraphs).block,
        quote,
      );
    }
  }
  setClock(undefined);

  // A Map keeps the order in which its keys were first set, so these are the 300 books begun last.
  const shelf = [...times.keys()].slice(-shelved);
  const [bookmarks, excerpts] = [new LocalBookmarkStore(device, session), new LocalExcerptStore(device, session)];
  for (const book of shelf) {
    for (let i = 0; i < 5; i++) {
      await bookmarks.add(book, range(i, 0).block, 'The first words of the page that was marked');
      await excerpts.save(book, new VocabDraft({ surface: `A sentence worth keeping, for its ${wordOf(i)} alone.` }));
    }
  }

  const preferences = new Map(device.stored.preferences);
  const entries = shelf.map((id) => new LocalShelfEntry({ id, title: `Book ${id}`, relPath: `books/${id}.epub` }));
  preferences.set('vuna.local_shelf.v2', JSON.stringify(entries.map((entry) => entry.deviceJson())));
  // Reading times are written past the stores: the days as JSON, their sum as a bare number. The
  // two must agree.
  for (const [book, ofBook] of times) {
    preferences.set(`${dailyPrefix(owner)}${book}`, JSON.stringify(ofBook));
    preferences.set(
      `${totalPrefix(owner)}${book}`,
      Object.values(ofBook).reduce((sum, seconds) => sum + seconds, 0),
    );
  }
  return { preferences: [...preferences], records: [...device.stored.records], lastBook: novel };
}

const syllables = 'ba ce di fo gu ha ke li mo nu pa re si to vu wa xe yi zo qua the ing'.split(' ');

/** A word of its own for each number. */
function wordOf(index: number): string {
  // Writes the number in base 22, lowest digit first. Adding 22 gives even index 0 two syllables,
  // "bace"; 19,999 becomes "cemoquace". No syllable begins another, so two numbers can't run
  // together into the same word.
  let word = '';
  for (let rest = index + syllables.length; rest > 0; rest = Math.floor(rest / syllables.length)) {
    word += syllables[rest % syllables.length];
  }
  return word;
}

/**
 * Kept so that each simulated class extends the real one, not that of the day before.
 */
const RealDate = Date;

/** Has the stores believe that it is another time. */
function setClock(now: number | undefined): void {
  globalThis.Date =
    now === undefined
      ? RealDate
      : (class extends RealDate {
          /**
           * Only a Date made without arguments is moved; one made from a timestamp stays as it is.
           */
          constructor(...parts: []) {
            super(...((parts.length > 0 ? parts : [now]) as []));
          }
        } as DateConstructor);
}
