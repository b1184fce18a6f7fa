import { createRoot } from 'react-dom/client';
import { DrawingFailures } from './app/drawing_failures.tsx';
import { appEdition } from './app/edition.ts';
import { builtInPolicyVersions } from './data/settings/policy_versions.ts';
import { PrivacyConsentController } from './data/settings/privacy_consent_controller.ts';
import { appLifecycle, followPageVisibility, pauseBriefly } from './platform/app_lifecycle.ts';
import { measureSafeArea } from './platform/safe_area.ts';
import { openDeviceStorage } from './platform/storage/device_storage.ts';
import { WindowLock } from './platform/window_lock.ts';
import { OlderWindow } from './start/older_window.tsx';
import { OneWindow } from './start/one_window.tsx';
import { OnlineApp } from './start/online_app.tsx';
import { PrivacyGate } from './start/privacy_gate.tsx';
import { AppLanguageController } from './ui/app_language_controller.ts';
import { AppLanguageHost } from './ui/app_language_scope.tsx';
import { installTheme } from './ui/theme.ts';

// On its way while the stores open.
const onlineRuntime = import('./start/online_runtime.ts');

async function main(): Promise<void> {
  installTheme();
  measureSafeArea();
  followPageVisibility();

  const lock = new WindowLock(pauseBriefly);
  if (await lock.claim()) lock.addListener(() => (appLifecycle.value = 'detached'));
  const root = createRoot(document.getElementById('root')!);
  const storage = await openDeviceStorage(lock.assertHeld, () =>
    root.render(
      <AppLanguageHost controller={new AppLanguageController(undefined)}>
        <OlderWindow />
      </AppLanguageHost>,
    ),
  );
  const language = new AppLanguageController(storage.preferences);
  const consent = new PrivacyConsentController(storage.preferences, builtInPolicyVersions);

  const startRuntime = async () => {
    const { OnlineRuntime } = await onlineRuntime;
    return OnlineRuntime.start({ edition: appEdition, storage, consent });
  };
  root.render(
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
