import { StateError } from '../common/errors.ts';
import type { HttpCatalogRepository } from '../data/catalog/catalog_repository.ts';
import type { BrowseHistory } from '../data/history/browse_history.ts';
import type { SearchHistory } from '../data/history/search_history.ts';
import type { LearningProfile } from '../data/learning_profile.ts';
import type { HttpBookRepository } from '../data/library/book_repository.ts';
import type { LibraryController } from '../data/library/library_controller.ts';
import type { NoteRepository } from '../data/notes/note_repository.ts';
import type { ReadingLearningStore } from '../data/reading/reading_learning_store.ts';
import type { ReadingStats } from '../data/reading/reading_stats.ts';
import type { HttpReadingGuideRepository } from '../data/reading_guide/reading_guide_repository.ts';
import type { HttpResourceSourceRepository } from '../data/resource_sites/resource_source_repository.ts';
import type { SessionManager } from '../data/session/session_manager.ts';
import type { AppSettingsController } from '../data/settings/app_settings_controller.ts';
import type { PromptStore } from '../data/settings/prompt_store.ts';
import type { HttpTranslateRepository } from '../data/translate/translate_repository.ts';
import type { HttpTranslationPolicyRepository } from '../data/translate/translation_policy_repository.ts';
import type { AppUpdateController } from '../data/update/app_update_controller.ts';
import type { LocalExcerptStore } from '../data/vocab/local_excerpt_store.ts';
import type { VocabRepository } from '../data/vocab/vocab_repository.ts';
import type { WordTranslationActivityStore } from '../data/vocab/word_translation_activity.ts';
import type { DictPackStore } from '../dict/dict_pack_store.ts';
import type { DictRouter } from '../dict/dict_router.ts';
import type { ReaderSettingsController } from '../engine/settings/reader_settings_controller.ts';
import type { DeviceStorage } from '../platform/device_storage.ts';
import type { SystemTtsService } from '../tts/system_tts_service.ts';
import type { Pictures } from '../ui/books/pictures.ts';
import type { ViewContext } from '../ui/view_context.ts';
import type { AppEdition } from './edition.ts';

/** The services that the online runtime has built, as the screens reach them. */
export interface AppScope extends DeviceStorage {
  readonly edition: AppEdition;
  readonly pictures: Pictures;
  readonly session: SessionManager;
  readonly bookRepository: HttpBookRepository;
  readonly catalogRepository: HttpCatalogRepository;
  readonly library: LibraryController;
  readonly readingStats: ReadingStats;
  readonly browseHistory: BrowseHistory;
  readonly searchHistory: SearchHistory;
  readonly learningProfile: LearningProfile;
  readonly appSettings: AppSettingsController;
  readonly promptStore: PromptStore;
  readonly readerSettings: ReaderSettingsController;
  readonly vocabRepository: VocabRepository;
  readonly dictRouter: DictRouter;
  readonly dictPacks: DictPackStore;
  readonly notes: NoteRepository;
  readonly resourceSources: HttpResourceSourceRepository;
  /** Only in the reader edition. */
  readonly readingGuide: HttpReadingGuideRepository | undefined;
  readonly translationPolicy: HttpTranslationPolicyRepository;
  /** Only in the reader edition, and only where the build has a number. */
  readonly appUpdate: AppUpdateController | undefined;
  readonly excerpts: LocalExcerptStore;
  readonly wordActivity: WordTranslationActivityStore;

  // Services of one screen: whoever makes one ends it.
  readonly makeLearningStore: () => ReadingLearningStore;
  readonly makeTranslateRepository: () => HttpTranslateRepository;
  readonly makeSpeech: () => SystemTtsService;
}

export const AppScope = {
  of(context: Pick<ViewContext, 'scope'>): AppScope {
    const scope = AppScope.maybeOf(context);
    if (!scope) throw new StateError('在线功能尚未启用');
    return scope;
  },

  /** None before the privacy policy is accepted. */
  maybeOf(context: Pick<ViewContext, 'scope'>): AppScope | undefined {
    return context.scope as AppScope | undefined;
  },
};
