import { addBooks } from './books.ts';
import { addDictionaryPacks } from './dictionary_packs.ts';
import { addGuestSignIn } from './guest_sign_in.ts';
import { addLegalPages } from './legal_pages.ts';
import { LocalService } from './local_service.ts';
import { addNotes } from './notes.ts';
import { addProgress } from './progress.ts';
import { addReadingRecords } from './reading_records.ts';
import { ServiceState } from './service_state.ts';
import { addShelf } from './shelf.ts';
import { addTranslation } from './translation.ts';
import { addVocabulary } from './vocabulary.ts';

/** The whole local service; each area adds its calls here. */
export function createService(state = new ServiceState()): LocalService {
  const service = new LocalService(state);
  addLegalPages(service);
  addGuestSignIn(service);
  addBooks(service);
  addShelf(service);
  addProgress(service);
  addTranslation(service);
  addReadingRecords(service);
  addVocabulary(service);
  addNotes(service);
  addDictionaryPacks(service);
  return service;
}
