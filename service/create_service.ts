import { addAccount } from './calls/account.ts';
import { addBooks } from './calls/books.ts';
import { addDictionaryPacks } from './calls/dictionary_packs.ts';
import { addDiscover } from './calls/discover.ts';
import { addGuestSignIn } from './calls/guest_sign_in.ts';
import { addLegalPages } from './calls/legal_pages.ts';
import { addNotes } from './calls/notes.ts';
import { addProgress } from './calls/progress.ts';
import { addReadingGuide } from './calls/reading_guide.ts';
import { addReadingRecords } from './calls/reading_records.ts';
import { addRelease } from './calls/release.ts';
import { addResourceSites } from './calls/resource_sites.ts';
import { addSearch } from './calls/search.ts';
import { addShelf } from './calls/shelf.ts';
import { addSignIn } from './calls/sign_in.ts';
import { addTranslation } from './calls/translation.ts';
import { addTranslationAppeals } from './calls/translation_appeals.ts';
import { addVerification } from './calls/verification.ts';
import { addVocabulary } from './calls/vocabulary.ts';
import { LocalService } from './local_service.ts';
import { ServiceState } from './service_state.ts';

/** The whole local service; each area adds its calls here. */
export function createService(state = new ServiceState()): LocalService {
  const service = new LocalService(state);
  addLegalPages(service);
  addGuestSignIn(service);
  addVerification(service);
  addSignIn(service);
  addAccount(service);
  addBooks(service);
  addDiscover(service);
  addSearch(service);
  addShelf(service);
  addProgress(service);
  addTranslation(service);
  addTranslationAppeals(service);
  addReadingRecords(service);
  addVocabulary(service);
  addNotes(service);
  addDictionaryPacks(service);
  addReadingGuide(service);
  addResourceSites(service);
  addRelease(service);
  return service;
}
