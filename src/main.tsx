import { createRoot } from 'react-dom/client';
import { appEdition } from './app/edition.ts';
import { OneWindow } from './app/one_window.tsx';
import { OnlineApp } from './app/online_app.tsx';
import { DrawingFailures } from './app/start_failed.tsx';
import { builtInPolicyVersions } from './auth/policy_versions.ts';
import { PrivacyConsentController } from './auth/privacy_consent_controller.ts';
import { PrivacyGate } from './auth/privacy_gate.tsx';
import { AppLanguageController } from './common/app_language_controller.ts';
import { AppLanguageHost } from './common/app_language_scope.tsx';
import { installTheme } from './common/theme.ts';
import { appLifecycle, followPageVisibility, pauseBriefly } from './platform/app_lifecycle.ts';
import { openDeviceStorage } from './platform/device_storage.ts';
import { measureSafeArea } from './platform/safe_area.ts';
import { WindowLock } from './platform/window_lock.ts';

// On its way while the stores open.
const onlineRuntime = import('./app/online_runtime.ts');

async function main(): Promise<void> {
  installTheme();
  measureSafeArea();
  followPageVisibility();

  const lock = new WindowLock(pauseBriefly);
  if (await lock.claim()) lock.addListener(() => (appLifecycle.value = 'detached'));
  const storage = await openDeviceStorage(lock.assertHeld);
  const language = new AppLanguageController(storage.preferences);
  const consent = new PrivacyConsentController(storage.preferences, builtInPolicyVersions);

  const startRuntime = async () => {
    const { OnlineRuntime } = await onlineRuntime;
    return OnlineRuntime.start({ edition: appEdition, storage });
  };
  createRoot(document.getElementById('root')!).render(
    <AppLanguageHost controller={language}>
      <DrawingFailures>
        <OneWindow lock={lock}>
          <PrivacyGate consent={consent}>
            <OnlineApp start={startRuntime} />
          </PrivacyGate>
        </OneWindow>
      </DrawingFailures>
    </AppLanguageHost>,
  );
}

void main();
