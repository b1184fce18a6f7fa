/*
 * Builds the app's services in one async function and gathers them in a scope, over which the root
 * view is created. The session comes early because sign-in, the repositories and the histories are
 * made from it. Services that need an end are registered with one `Endings`, which `dispose` ends.
 * Work that may reach back into the scope waits until the scope is complete, and the stores are
 * loaded before the runtime is returned, so the first render comes after them.
 */
import { createElement, type ReactNode } from 'react';
import type { CoreScope } from '../app/core_scope.ts';
import { type AppEdition, appEdition, appPlatform } from '../app/edition.ts';
import { DiscoverHomePage, removeDictionaryCopy, ShelfPage } from '../app/routes.tsx';
import { Endings } from '../common/async/endings.ts';
import { apiOrigin } from '../common/origins.ts';
import { HttpCatalogRepository } from '../data/catalog/catalog_repository.ts';
import { BrowseHistory } from '../data/history/browse_history.ts';
import { SearchHistory } from '../data/history/search_history.ts';
import { LearningProfile } from '../data/learning_profile.ts';
import { HttpBookRepository } from '../data/library/book_repository.ts';
import { LibraryController } from '../data/library/library_controller.ts';
import { packagedUserGuide } from '../data/library/user_guide/packaged_user_guide.ts';
import { guestData } from '../data/records/guest_data.ts';
import { SessionManager } from '../data/session/session_manager.ts';
import { AppSettingsController } from '../data/settings/app_settings_controller.ts';
import type { PrivacyConsentController } from '../data/settings/privacy_consent_controller.ts';
import { PromptStore } from '../data/settings/prompt_store.ts';
import { SignInSetup } from '../data/sign_in/sign_in_setup.ts';
import { HttpAppReleaseRepository } from '../data/update/app_release_repository.ts';
import { AppUpdateController } from '../data/update/app_update_controller.ts';
import { appPackage } from '../platform/app_package.ts';
import { deviceName } from '../platform/device_name.ts';
import { type DeviceStorage, keepStorage } from '../platform/storage/device_storage.ts';
import { ImageCache } from '../platform/storage/image_cache.ts';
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

/** Builds the core services once the agreements are accepted, each after those that it needs, and ends them together. */
export class OnlineRuntime {
  /**
   * Private, so a runtime comes only from `start`, with its scope complete.
   */
  private constructor(
    private readonly _scope: CoreScope,
    private readonly _endings: Endings,
  ) {}

  /** Waits for the device only: the app shows without a network. */
  static async start({ edition, storage, consent }: RuntimeOptions): Promise<OnlineRuntime> {
    const { preferences, records, files, secureStorage } = storage;
    const isReader = edition === 'reader';
    // `own` passes back what it is given, so a service is registered by the same statement that
    // makes it.
    const endings = new Endings();
    guestData.cachePrefs(preferences);
    const session = endings.own(
      new SessionManager({
        origin: apiOrigin,
        preferences,
        records,
        secureStorage,
        readerBootstrap: isReader,
        platform: appPlatform,
        deviceName: deviceName(),
      }),
    );
    const signIn = endings.own(SignInSetup.of(session));
    // Must precede the native sign-in below, which reads consent through this setup and takes a
    // missing controller as a refusal.
    signIn.privacyConsent = consent;
    // The dynamic import keeps the native kits out of a page without `vunaHost`. It is awaited, so
    // a rejection here fails the whole start.
    if (window.vunaHost) await (await import('./native_sign_in.ts')).startNativeSignIn(session);
    const bookRepository = endings.own(new HttpBookRepository(session, files, !isReader));
    const catalogRepository = endings.own(new HttpCatalogRepository(session, preferences, !isReader));
    const imageCache = new ImageCache(files);
    // In the reader edition the library gets neither repository: spreading `false` adds no
    // property, so both keys are absent.
    const library = endings.own(
      new LibraryController({
        files,
        preferences,
        records,
        imageCache,
        guide: packagedUserGuide,
        // `runtime` is declared further down, so this may run only after that declaration; an
        // earlier call would throw. With `allSettled`, a rejection of one removal doesn't keep the
        // other from being waited for.
        makeRoom: () => Promise.allSettled([imageCache.clear(), removeDictionaryCopy(runtime._scope)]),
        localLibrary: isReader,
        ...(!isReader && { bookRepository, catalogRepository }),
      }),
    );
    const browseHistory = endings.own(new BrowseHistory(preferences, session));
    const searchHistory = endings.own(new SearchHistory(preferences, session));
    const learningProfile = new LearningProfile(preferences);
    const appSettings = new AppSettingsController(preferences);
    // Added before the settings are loaded below, so a change announced during loading reaches the
    // palette too.
    appSettings.addListener(() => (chosenAppearance.value = appSettings.settings.appearance));
    const promptStore = new PromptStore(preferences);
    const { buildNumber } = appPackage;
    // Consent is passed as a function, so a later change of it is seen.
    const releases = endings.own(new HttpAppReleaseRepository(apiOrigin, () => consent.given));
    // The scope holds the same `endings` that the runtime disposes, so whoever has the scope can
    // add to what ends with it. The update controller exists only in the reader edition with a
    // known build number; 0 would count as known.
    const runtime: OnlineRuntime = new OnlineRuntime(
      {
        ...storage,
        edition,
        pictures: new Pictures(files, imageCache),
        session,
        bookRepository,
        catalogRepository,
        library,
        browseHistory,
        searchHistory,
        learningProfile,
        appSettings,
        promptStore,
        appUpdate:
          isReader && buildNumber !== undefined
            ? endings.own(new AppUpdateController({ platform: appPlatform, buildNumber, releases }))
            : undefined,
        endings,
      },
      endings,
    );
    // Only now: the library may want room at once, and that asks for all services.
    library.bind(session);
    // Neither this nor the warm-up is awaited, so the time they take doesn't hold back the app.
    void keepStorage();
    void session.warmup();
    // The stores load one after another, and one that rejects fails the start.
    for (const store of [browseHistory, searchHistory, learningProfile, appSettings, promptStore]) await store.load();
    // Loading began when this module was first evaluated, so only the rest of it is waited for
    // here. If it failed, the start fails as well.
    await firstPage;
    return runtime;
  }

  /** The app over these services. */
  get view(): ReactNode {
    // Each read makes a new element, but with the same type and scope, so React keeps the app's
    // state when the parent renders again.
    return createElement(VunaApp, { scope: this._scope });
  }

  dispose(): void {
    this._endings.dispose();
  }
}
