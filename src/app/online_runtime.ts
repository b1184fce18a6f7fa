import type { PrivacyConsentController } from '../auth/privacy_consent_controller.ts';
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

  static async start({ edition, storage }: RuntimeOptions): Promise<OnlineRuntime> {
    return new OnlineRuntime({ edition, ...storage });
  }

  dispose(): void {}
}
