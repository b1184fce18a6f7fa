import { ReadingLearningStore } from '../../src/data/reading/reading_learning_store.ts';
import { SessionManager } from '../../src/data/session/session_manager.ts';
import { LocalVocabRepository } from '../../src/data/vocab/local_vocab_repository.ts';
import { VocabDraft } from '../../src/data/vocab/vocab_draft.ts';
import { WordTranslationActivityStore } from '../../src/data/vocab/word_translation_activity.ts';
import { openDeviceStorage } from '../../src/platform/storage/device_storage.ts';
import type { StoredYears } from './heavy_reader.ts';

/** Runs in the browser; the other side calls these functions and measures what they cost. */

/** Puts ten years into this browser's storage. */
async function keep(): Promise<string> {
  const { preferences, records, lastBook } = (await (await fetch('/years.json')).json()) as StoredYears;
  const storage = await openDeviceStorage();
  await storage.preferences.setAll(Object.fromEntries(preferences));
  for (let from = 0; from < records.length; from += 500) {
    await storage.records.setAll(Object.fromEntries(records.slice(from, from + 500)));
  }
  return lastBook;
}

async function open(bookKey: string) {
  const storage = await openDeviceStorage();
  const session = new SessionManager({ origin: location.origin, ...storage, readerBootstrap: true });
  const store = new ReadingLearningStore({ localOnly: true, session, storage });
  const lookups = new WordTranslationActivityStore(session, storage);
  const vocabulary = new LocalVocabRepository(session, storage);
  let step = 0;
  const page = () =>
    Array.from({ length: 15 }, (_, i) => ({
      block: `epubcfi(/6/${10 + 2 * (step % 40)}!/4/2[c${1 + (step % 40)}]/${2 * i + 4}/1:0)`,
      start: 0,
      end: 300 + step,
    }));
  return {
    nothing: async () => {},
    ensureRound: async () => {
      await store.ensureRound({
        bookKey,
        serverBookId: undefined,
        title: '',
        language: '',
        level: 0,
        cefr: '',
        wordCount: 0,
      });
    },
    recordRead: async () => {
      step++;
      await store.recordRead(bookKey, page(), 5);
    },
    recordTranslation: async () => {
      step++;
      await store.recordTranslation(bookKey, page().slice(0, 1), 'word');
    },
    lookup: () => lookups.record({ surface: `word${step++}`, sourceLang: 'en' }),
    saveWord: async () => {
      await vocabulary.add(new VocabDraft({ surface: `new${step++}`, gloss: '新' }));
    },
    allRounds: async () => {
      await store.listRounds();
    },
    allDays: async () => {
      await store.listMetricDays();
    },
  };
}

let opened: Awaited<ReturnType<typeof open>>;

export const years = {
  keep,
  open: async (bookKey: string) => void (opened = await open(bookKey)),
  run: (name: keyof Awaited<ReturnType<typeof open>>) => opened[name](),
};
export type Years = typeof years;
Object.assign(globalThis, { years });
