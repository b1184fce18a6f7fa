import type { AppScope } from '../../../app/app_scope.ts';
import type { AppEdition } from '../../../app/edition.ts';
import { HttpCatalogRepository } from '../../../data/catalog/catalog_repository.ts';
import { HttpBookRepository } from '../../../data/library/book_repository.ts';
import { LibraryController } from '../../../data/library/library_controller.ts';
import { guideOf } from '../../../data/library/testing/library_in_tests.ts';
import { NoteRepository } from '../../../data/notes/note_repository.ts';
import { ReadingLearningStore } from '../../../data/reading/reading_learning_store.ts';
import { ReadingStats } from '../../../data/reading/reading_stats.ts';
import { ServiceConnection } from '../../../data/testing/service_connection.ts';
import { HttpVocabRepository } from '../../../data/vocab/http_vocab_repository.ts';
import { LocalExcerptStore } from '../../../data/vocab/local_excerpt_store.ts';
import { LocalVocabRepository } from '../../../data/vocab/local_vocab_repository.ts';
import { ImageCache } from '../../../platform/image_cache.ts';

/** The services that the Me tab and its lists use, on a new guest's device. */
export async function meApp(edition: AppEdition) {
  const localOnly = edition === 'reader';
  const { session, service, device, client } = new ServiceConnection({ readerBootstrap: localOnly });
  const { files, preferences, records } = device;
  const bookRepository = new HttpBookRepository(session, files, !localOnly, client);
  const catalogRepository = new HttpCatalogRepository(session, preferences, !localOnly, client);
  const library = new LibraryController({
    files,
    preferences,
    records,
    guide: guideOf('How to read'),
    imageCache: new ImageCache(files),
    localLibrary: localOnly,
    ...(!localOnly && { bookRepository, catalogRepository }),
  });
  library.bind(session);
  await session.restore();
  await library.whenRestored();
  const scope: Partial<AppScope> = {
    edition,
    preferences,
    records,
    session,
    library,
    bookRepository,
    catalogRepository,
    readingStats: new ReadingStats({
      localOnly,
      library,
      session,
      preferences,
      progressList: (page) => catalogRepository.progressList(page),
    }),
    vocabRepository: localOnly
      ? new LocalVocabRepository(session, device)
      : new HttpVocabRepository(session, device, client),
    notes: new NoteRepository(device, session, client),
    excerpts: new LocalExcerptStore(device, session),
    makeLearningStore: () => new ReadingLearningStore({ localOnly, session, storage: device, client }),
  };
  return { scope: scope as AppScope, service, device };
}
