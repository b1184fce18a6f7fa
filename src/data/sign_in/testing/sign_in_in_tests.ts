import { onTestFinished } from 'vitest';
import { localSmsCode } from '../../../../service/attempts.ts';
import { capabilitiesFor } from '../../../../service/calls/verification.ts';
import { succeeded } from '../../../../service/replies.ts';
import type { Trouble } from '../../../../service/trouble.ts';
import { builtInPolicyVersions } from '../../settings/policy_versions.ts';
import { PrivacyConsentController } from '../../settings/privacy_consent_controller.ts';
import { ServiceConnection } from '../../testing/service_connection.ts';
import type { AuthOutcome } from '../auth_provider.ts';
import { LoginCoordinator } from '../login_coordinator.ts';
import type { NativeAuthDriver } from '../native/native_auth_driver.ts';
import { SignInSetup } from '../sign_in_setup.ts';

export const phoneA = '+8613800138000';
export const phoneB = '+8613900139000';
export const testPassword = 'read4ever';

export const yes = async () => true;

type Options = ConstructorParameters<typeof ServiceConnection>[0] & { readonly driver?: NativeAuthDriver };

/** A device whose reader has accepted the agreements, with the sign-in of its session. */
export class SignInDevice extends ServiceConnection {
  readonly setup = SignInSetup.of(this.session);
  readonly login: LoginCoordinator;

  constructor({ driver, ...options }: Options = {}) {
    super(options);
    this.setup.privacyConsent = new PrivacyConsentController(this.device.preferences, builtInPolicyVersions);
    void this.setup.privacyConsent.accept();
    this.setup.driver = driver;
    this.login = LoginCoordinator.forSession(this.session);
    onTestFinished(() => this._end());
  }

  /** A device that is signed in to the account of `phoneA`, which has `testPassword`. */
  static async signedIn(options: Options = {}): Promise<SignInDevice> {
    const device = new SignInDevice(options);
    const { accounts } = device.service;
    if (!accounts.ownerOf({ provider: 'phone', subject: phoneA })) accounts.register(phoneA, testPassword);
    await device.byPassword();
    return device;
  }

  async bySms(phone = phoneA): Promise<AuthOutcome> {
    await this.login.sendSms(phone, true);
    return this.login.verifySms(localSmsCode, yes, true);
  }

  byPassword(phone = phoneA, password = testPassword): Promise<AuthOutcome> {
    return this.login.loginPassword(phone, password, yes, true);
  }

  /** The app after a reload. */
  async restart(): Promise<SignInDevice> {
    this._end();
    const next = new SignInDevice({ service: this.service, device: this.device.restart() });
    await next.session.restore();
    return next;
  }

  /** Lets something go wrong with the next requests to a path below "/api/app/v1". */
  disturb(path: string, trouble: Trouble, times = 1): void {
    this.service.disturb(`/api/app/v1${path}`, trouble, times);
  }

  /** How many requests of any device went to paths with this ending. */
  requestsTo(ending: string): number {
    return this.service.log.filter(({ path }) => path.endsWith(ending)).length;
  }

  changeCapabilities(changes: object): void {
    this.service.on('GET', '/api/app/v1/auth/capabilities', () =>
      succeeded({ ...capabilitiesFor(this.session.platform), ...changes }),
    );
  }

  private _end(): void {
    this.setup.dispose();
    this.session.dispose();
  }
}

/** The service's own reply, with other values in its data. */
export function altered(changes: object, headers: Record<string, string> = {}): Trouble {
  return async (answer) => {
    const reply = (await (await answer()).json()) as { data: object };
    return Response.json({ ...reply, data: { ...reply.data, ...changes } }, { headers });
  };
}
