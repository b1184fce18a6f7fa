import { Endings } from '../../common/async/endings.ts';
import type { SessionManager } from '../session/session_manager.ts';
import type { PolicyVersions } from '../settings/policy_versions.ts';
import type { PrivacyConsentController } from '../settings/privacy_consent_controller.ts';
import type { LoginCoordinator } from './login_coordinator.ts';
import type { NativeAuthDriver } from './native/native_auth_driver.ts';

/** Shows the updated agreements; true when they were accepted. `check` throws once nobody waits for the answer. */
export type PolicyUpdatePresenter = (required: PolicyVersions, check: () => void) => Promise<boolean>;

const setups = new WeakMap<SessionManager, SignInSetup>();

/** What the app's start leaves for a session's sign-in, whose code is loaded only when somebody wants to sign in. */
export class SignInSetup {
  /** Without it, no agreements are checked. */
  privacyConsent: PrivacyConsentController | undefined;
  /** Without it, no native method is available. */
  driver: NativeAuthDriver | undefined;
  policyUpdatePresenter: PolicyUpdatePresenter | undefined;
  /** Made by `LoginCoordinator.forSession`. */
  coordinator: LoginCoordinator | undefined;
  /** The way through the sign-in page, and through the page that binds a phone, while one is open. */
  readonly navigations = new Map<'login' | 'phoneBinding', Promise<unknown>>();
  readonly endings = new Endings();

  static of(session: SessionManager): SignInSetup {
    const setup = setups.get(session) ?? new SignInSetup();
    setups.set(session, setup);
    return setup;
  }

  dispose(): void {
    this.endings.dispose();
  }
}

/** An account is signed in, and nothing is under way or unknown that could change that. */
export function hasConfirmedRegisteredSession(session: SessionManager): boolean {
  const { coordinator, navigations } = SignInSetup.of(session);
  const unsettled = coordinator?.busy || coordinator?.phase === 'statusUnknown' || navigations.has('login');
  return !session.disposed && session.status === 'authed' && !unsettled;
}
