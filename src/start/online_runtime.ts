import { createElement, type ReactNode } from 'react';
import type { AppScope } from '../app/app_scope.ts';
import { type AppEdition, appEdition } from '../app/edition.ts';
import { DiscoverHomePage, ShelfPage } from '../app/routes.tsx';
import { Endings } from '../common/endings.ts';
import { apiOrigin } from '../common/origins.ts';
import { HttpCatalogRepository } from '../data/catalog/catalog_repository.ts';
import { BrowseHistory } from '../data/history/browse_history.ts';
import { SearchHistory } from '../data/history/search_history.ts';
import { LearningProfile } from '../data/learning_profile.ts';
import { HttpBookRepository } from '../data/library/book_repository.ts';
import { LibraryController } from '../data/library/library_controller.ts';
import { packagedUserGuide } from '../data/library/packaged_user_guide.ts';
import { NoteRepository } from '../data/notes/note_repository.ts';
import { PublicClient } from '../data/public/public_client.ts';
import { ReadingLearningStore } from '../data/reading/reading_learning_store.ts';
import { ReadingStats } from '../data/reading/reading_stats.ts';
import { HttpReadingGuideRepository } from '../data/reading_guide/reading_guide_repository.ts';
import { guestData } from '../data/records/guest_data.ts';
import { HttpResourceSourceRepository } from '../data/resource_sites/resource_source_repository.ts';
import { SessionManager } from '../data/session/session_manager.ts';
import { AppSettingsController } from '../data/settings/app_settings_controller.ts';
import type { PrivacyConsentController } from '../data/settings/privacy_consent_controller.ts';
import { PromptStore } from '../data/settings/prompt_store.ts';
import { SignInSetup } from '../data/sign_in/sign_in_setup.ts';
import { HttpTranslateRepository } from '../data/translate/translate_repository.ts';
import { HttpTranslationPolicyRepository } from '../data/translate/translation_policy_repository.ts';
import { HttpAppReleaseRepository } from '../data/update/app_release_repository.ts';
import { AppUpdateController } from '../data/update/app_update_controller.ts';
import { HttpVocabRepository } from '../data/vocab/http_vocab_repository.ts';
import { LocalExcerptStore } from '../data/vocab/local_excerpt_store.ts';
import { LocalVocabRepository } from '../data/vocab/local_vocab_repository.ts';
import { WordTranslationActivityStore } from '../data/vocab/word_translation_activity.ts';
import { DictPackStore } from '../dict/dict_pack_store.ts';
import { DictRouter } from '../dict/dict_router.ts';
import { ReaderSettingsController } from '../engine/settings/reader_settings_controller.ts';
import { appPackage } from '../platform/app_package.ts';
import { deviceName } from '../platform/device_name.ts';
import { type DeviceStorage, keepStorage } from '../platform/device_storage.ts';
import { ImageCache } from '../platform/image_cache.ts';
import { SystemTtsService } from '../tts/system_tts_service.ts';
import { Pictures } from '../ui/books/pictures.ts';
import { chosenAppearance } from '../ui/palette.ts';
import { VunaApp } from './vuna_app.tsx';

// On its way while the services are built.
const firstPage = (appEdition === 'reader' ? ShelfPage : DiscoverHomePage).load();

export interface RuntimeOptions {
  readonly edition: AppEdition;
  readonly storage: DeviceStorage;
  readonly consent: PrivacyConsentController;
}

/** Builds every service once the agreements are accepted, each after those that it needs, and ends them together. */
export class OnlineRuntime {
  private constructor(
    private readonly _scope: AppScope,
    private readonly _endings: Endings,
  ) {}

  /** Waits for the device only: the app shows without a network. */
  static async start({ edition, storage, consent }: RuntimeOptions): Promise<OnlineRuntime> {
    const { preferences, records, files, secureStorage } = storage;
    const isReader = edition === 'reader';
    const endings = new Endings();
    guestData.cachePrefs(preferences);
    const session = endings.own(
      new SessionManager({
        origin: apiOrigin,
        preferences,
        records,
        secureStorage,
        readerBootstrap: isReader,
        platform: 'android',
        deviceName: deviceName(),
      }),
    );
    const signIn = endings.own(SignInSetup.of(session));
    signIn.privacyConsent = consent;
    if (window.vunaHost) await (await import('./native_sign_in.ts')).startNativeSignIn(session);
    const bookRepository = endings.own(new HttpBookRepository(session, files, !isReader));
    const catalogRepository = endings.own(new HttpCatalogRepository(session, preferences, !isReader));
    const imageCache = new ImageCache(files);
    const library = endings.own(
      new LibraryController({
        files,
        preferences,
        records,
        imageCache,
        guide: packagedUserGuide,
        localLibrary: isReader,
        ...(!isReader && { bookRepository, catalogRepository }),
      }),
    );
    library.bind(session);
    void keepStorage();
    void session.warmup();
    const readingStats = new ReadingStats({
      localOnly: isReader,
      library,
      session,
      preferences,
      progressList: (page) => catalogRepository.progressList(page),
    });
    const browseHistory = endings.own(new BrowseHistory(preferences, session));
    const searchHistory = endings.own(new SearchHistory(preferences, session));
    const learningProfile = new LearningProfile(preferences);
    const appSettings = new AppSettingsController(preferences);
    appSettings.addListener(() => (chosenAppearance.value = appSettings.settings.appearance));
    const promptStore = new PromptStore(preferences);
    for (const store of [browseHistory, searchHistory, learningProfile, appSettings, promptStore]) await store.load();
    const readerSettings = new ReaderSettingsController(preferences);
    void readerSettings.load();
    const vocabRepository = endings.own(
      isReader ? new LocalVocabRepository(session, storage) : new HttpVocabRepository(session, storage),
    );
    const dictRouter = new DictRouter(files);
    const dictPacks = new DictPackStore({
      files,
      router: dictRouter,
      session,
      fetchManifest: () => catalogRepository.dictPacks(),
      downloadBytes: (url, onProgress) => catalogRepository.downloadBytes(url, onProgress),
    });
    const notes = endings.own(new NoteRepository(storage, session));
    const { buildNumber } = appPackage;
    const releases = endings.own(new HttpAppReleaseRepository(apiOrigin, () => consent.given));
    await firstPage;
    return new OnlineRuntime(
      {
        ...storage,
        edition,
        pictures: new Pictures(files, imageCache),
        session,
        bookRepository,
        catalogRepository,
        library,
        readingStats,
        browseHistory,
        searchHistory,
        learningProfile,
        appSettings,
        promptStore,
        readerSettings,
        vocabRepository,
        dictRouter,
        dictPacks,
        notes,
        resourceSources: endings.own(new HttpResourceSourceRepository(new PublicClient(apiOrigin), preferences)),
        readingGuide: isReader
          ? endings.own(new HttpReadingGuideRepository(new PublicClient(apiOrigin), records))
          : undefined,
        translationPolicy: endings.own(new HttpTranslationPolicyRepository(session)),
        appUpdate:
          isReader && buildNumber !== undefined
            ? endings.own(new AppUpdateController({ platform: 'android', buildNumber, releases }))
            : undefined,
        excerpts: new LocalExcerptStore(storage, session),
        wordActivity: new WordTranslationActivityStore(session, storage),
        makeLearningStore: () => new ReadingLearningStore({ localOnly: isReader, session, storage }),
        makeTranslateRepository: () => new HttpTranslateRepository(session),
        makeSpeech: () => new SystemTtsService(),
      },
      endings,
    );
  }

  /** The app over these services. */
  get view(): ReactNode {
    return createElement(VunaApp, { scope: this._scope });
  }

  dispose(): void {
    this._endings.dispose();
  }
}
