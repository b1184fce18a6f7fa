import { readFileSync } from 'node:fs';
import type { ReactElement } from 'react';
import { onTestFinished, vi } from 'vitest';
import { localSmsCode } from '../../../service/attempts.ts';
import { createService } from '../../../service/create_service.ts';
import { restored } from '../../data/library/testing/library_in_tests.ts';
import { builtInPolicyVersions } from '../../data/settings/policy_versions.ts';
import { PrivacyConsentController } from '../../data/settings/privacy_consent_controller.ts';
import { LoginCoordinator } from '../../data/sign_in/login_coordinator.ts';
import { appLifecycle } from '../../platform/app_lifecycle.ts';
import { FakeDevice } from '../../platform/testing/fake_device.ts';
import { OnlineRuntime } from '../../start/online_runtime.ts';
import { AppScope } from '../app_scope.ts';
import type { CoreScope } from '../core_scope.ts';
import type { AppEdition } from '../edition.ts';

/** The app's services over a local service, with a session and a restored library. They end with the test. */
export async function startServices(edition: AppEdition, storage = new FakeDevice()) {
  const service = createService();
  vi.stubGlobal('fetch', async (request: Request | string) =>
    // Only packaged files are asked for by their path.
    typeof request === 'string' ? new Response(readFileSync(`.${request}`)) : service.fetch(request),
  );
  vi.stubGlobal('navigator', { userAgent: '' });
  vi.stubGlobal('window', {});
  const consent = new PrivacyConsentController(storage.preferences, builtInPolicyVersions);
  await consent.accept();
  const runtime = await OnlineRuntime.start({ edition, storage, consent });
  const scope = AppScope.of((runtime.view as ReactElement<{ scope: CoreScope }>).props);
  onTestFinished(() => {
    runtime.dispose();
    appLifecycle.value = 'resumed';
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
  await Promise.all([scope.session.restore(), restored(scope.library)]);
  return { scope, service };
}

/** Makes an account with a verified phone of the guest. */
export async function signUp({ session, library }: AppScope): Promise<void> {
  const login = LoginCoordinator.forSession(session);
  await login.sendSms('+8613800138000', true);
  await login.verifySms(localSmsCode, async () => true, true);
  await restored(library);
}
