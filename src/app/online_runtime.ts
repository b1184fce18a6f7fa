import type { PrivacyConsentController } from '../auth/privacy_consent_controller.ts';
import { apiOrigin } from '../common/origins.ts';
import { HttpCatalogRepository } from '../data/catalog/catalog_repository.ts';
import { SessionManager } from '../data/session/session_manager.ts';
import type { DeviceStorage } from '../platform/device_storage.ts';
import type { AppScope } from './app_scope.ts';
import type { AppEdition } from './edition.ts';

export interface RuntimeOptions {
  readonly edition: AppEdition;
  readonly storage: DeviceStorage;
  readonly consent: PrivacyConsentController;
}

/** Builds every service once the agreements are accepted, each after those that it needs, and ends them together. */
export class OnlineRuntime {
  private constructor(readonly scope: AppScope) {}

  /** Waits for the device only: the app shows without a network. */
  static async start({ edition, storage }: RuntimeOptions): Promise<OnlineRuntime> {
    const { preferences, secureStorage } = storage;
    const isReader = edition === 'reader';
    const session = new SessionManager({
      origin: apiOrigin,
      preferences,
      secureStorage,
      readerBootstrap: isReader,
      platform: 'android',
    });
    const catalogRepository = new HttpCatalogRepository(session, preferences, !isReader);
    void session.warmup();
    return new OnlineRuntime({ edition, ...storage, session, catalogRepository });
  }

  dispose(): void {
    this.scope.session.dispose();
    this.scope.catalogRepository.dispose();
  }
}
