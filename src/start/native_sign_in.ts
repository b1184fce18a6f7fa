/*
 * Gives the session's sign-in setup a driver for the native platform and, once there is one,
 * starts a monitor of Apple credentials. What either needs at its end is added to the setup's
 * endings, so ending the setup ends both.
 */
import { logFailure } from '../common/debug_log.ts';
import type { SessionManager } from '../data/session/session_manager.ts';
import { LoginCoordinator } from '../data/sign_in/login_coordinator.ts';
import { AppleCredentialMonitor } from '../data/sign_in/native/apple_credential_monitor.ts';
import { appleChannel, SignInWithApplePort } from '../data/sign_in/native/apple_port.ts';
import { createNativeAuthDriver } from '../data/sign_in/native/create_native_auth_driver.ts';
import { nativeAuthConfig } from '../data/sign_in/native/native_auth_config.ts';
import { SignInSetup } from '../data/sign_in/sign_in_setup.ts';
import { hostChannel } from '../platform/host_channel.ts';

/** Gives the session's sign-in the kits of the native app around this page. A browser never loads this. */
export async function startNativeSignIn(session: SessionManager): Promise<void> {
  const setup = SignInSetup.of(session);
  // A function, so each call reads the current answer; without a consent controller it counts as
  // not given.
  const consentAllowed = () => setup.privacyConsent?.given ?? false;
  const driver = await createNativeAuthDriver({ config: nativeAuthConfig, platform: session.platform, consentAllowed });
  // Without a driver the setup stays as it was, and no monitor is made.
  if (!driver) return;
  setup.driver = driver;
  // Nobody awaits an ending, so a rejection has to be caught here.
  setup.endings.add(() => {
    driver.revokePrivacyConsent().catch(logFailure('A kit is not released'));
  });
  const port = new SignInWithApplePort(hostChannel(appleChannel));
  const checksEnabled = () => session.platform === 'ios' && consentAllowed();
  const monitor = new AppleCredentialMonitor(LoginCoordinator.forSession(session), port, checksEnabled);
  monitor.start();
  setup.endings.add(() => monitor.stop());
}
