/*
 * Keeps the texts of the SMS and password forms, sends codes and submits either form. Input goes
 * through setters that store it and have the page notify its listeners, so that the getters can be
 * read afresh. Sending and signing in run through the page's perform and signIn, which see to the
 * agreement and to failures. The SMS form works in order: sendSms records the number a code went
 * to, setPhone drops that record when the number changes, and signInWithCode refuses to go on
 * without it.
 */
import { logFailure } from '../../common/debug_log.ts';
import { parsePhoneNumber } from '../../common/phone_number.ts';
import { ResendTimer } from '../../common/resend_timer.ts';
import { serviceCode } from '../../data/api/service_code.ts';
import { validatePassword } from '../../data/session/validate_password.ts';
import { isSmsCode } from '../../data/sign_in/sign_in_calls.ts';
import type { SignInState } from './sign_in_state.ts';
import type { FailureTexts, Message } from './sign_in_texts.ts';
import { invalidPhone, unavailableMessage } from './sign_in_texts.ts';

const sendTexts: FailureTexts = {
  fallback: 'Could not send the verification code. Try again.',
  unreachable: ['验证码发送失败，请稍后重试', 'Could not send a code. Try again later.'],
};

/** What was typed into the two forms, which share the phone number, and what their buttons do. */
export class SignInForms {
  private readonly _resend = new ResendTimer();
  private _phone = '';
  private _code = '';
  private _password = '';
  private _passwordVisible = false;
  /** The number that the last code was sent to. */
  private _codePhone: string | undefined;
  /**
   * Written by signInWithPassword; typing in a field clears that field's error and leaves the
   * other.
   */
  private _fieldErrors: { readonly phone?: Message; readonly password?: Message } = {};

  constructor(private readonly _page: SignInState) {
    this._resend.addListener(() => _page.changed());
  }

  get texts() {
    return { phone: this._phone, code: this._code, password: this._password };
  }

  get passwordVisible(): boolean {
    return this._passwordVisible;
  }

  /** Of the password form, as they were when it was last submitted. */
  get fieldErrors() {
    return this._fieldErrors;
  }

  get secondsToResend(): number {
    return this._resend.remaining();
  }

  get smsEnabled(): boolean {
    return this._page.login.capabilities?.provider('phoneSms').enabled ?? false;
  }

  /** None while the capabilities are still on their way: unknown is not "no". */
  get whySmsIsUnavailable(): Message | undefined {
    const { login, capabilities } = this._page;
    // After a failed first load the capabilities are still undefined but the failure is set, so
    // the general text for an unknown provider is given.
    if (this.smsEnabled || (!login.capabilities && !capabilities.failure)) return undefined;
    return unavailableMessage(login.capabilities?.provider('phoneSms'));
  }

  /** A code is never used with another number than the one it was sent to. */
  setPhone(text: string): void {
    this._phone = text;
    this._fieldErrors = { password: this._fieldErrors.password };
    // Parsed numbers are compared, so a change of spelling that parses to the same number keeps
    // the code. A number typed only in part counts as another one.
    if (this._codePhone !== undefined && this._codePhone !== parsePhoneNumber(text)) {
      this._forgetCode();
      this._page.login.cancel().catch(logFailure('A code is not given up'));
    }
    this._page.changed();
  }

  setCode(text: string): void {
    this._code = text;
    this._page.changed();
  }

  setPassword(text: string): void {
    this._password = text;
    this._fieldErrors = { phone: this._fieldErrors.phone };
    this._page.changed();
  }

  togglePasswordVisible(): void {
    this._passwordVisible = !this._passwordVisible;
    this._page.changed();
  }

  /** Tells whether a code is on its way. */
  async sendSms(): Promise<boolean> {
    const page = this._page;
    const phone = parsePhoneNumber(this._phone);
    if (this.secondsToResend > 0) return false;
    if (!phone) page.tell(invalidPhone);
    if (!phone) return false;
    // perform gives undefined both for success and for an operation that never ran, so only the
    // operation itself can tell that a code went out.
    let sent = false;
    const failure = await page.perform(async () => {
      const wait = await page.login.sendSms(phone, page.agreed);
      // Reached only once the request has succeeded: a failed one leaves the earlier number and
      // code as they were.
      [this._codePhone, this._code, sent] = [phone, '', true];
      this._resend.start(wait);
    }, sendTexts);
    // The service's wait becomes the countdown, held to 300 seconds: 900 gives 300, and a missing
    // value gives 0, so a new request is possible at once.
    if (typeof failure === 'object' && failure.code === serviceCode.askedTooOften) {
      this._resend.start(Math.min(failure.retryAfterSeconds ?? 0, 300));
    }
    return sent;
  }

  async signInWithCode(): Promise<void> {
    const page = this._page;
    if (page.disabled || !this.smsEnabled) return;
    if (this._codePhone === undefined) {
      return page.tell(['请先获取当前手机号的验证码', 'Request a code for this phone number first']);
    }
    const code = this._code.trim();
    if (!isSmsCode(code)) return page.tell(['请输入 6 位短信验证码', 'Enter the 6-digit SMS verification code']);
    await page.signIn(() => page.login.verifySms(code, page.confirmSwitch, page.agreed));
  }

  async signInWithPassword(): Promise<void> {
    const { _page: page, _password: password } = this;
    const phone = parsePhoneNumber(this._phone);
    // Both languages are asked for because a Message holds both texts.
    const [chinese, english] = [validatePassword(password, false), validatePassword(password, true)];
    this._fieldErrors = {
      phone: phone ? undefined : invalidPhone,
      password: chinese && english ? [chinese, english] : undefined,
    };
    // Announced before the early return below, or the errors of a refused form would not appear
    // until something else changed.
    page.changed();
    if (!phone || chinese) return;
    await page.signIn(() => page.login.loginPassword(phone, password, page.confirmSwitch, page.agreed));
  }

  /** All but the phone number. */
  reset(): void {
    this._password = '';
    this._fieldErrors = {};
    this._forgetCode();
  }

  dispose(): void {
    this._resend.dispose();
  }

  private _forgetCode(): void {
    this._codePhone = undefined;
    this._code = '';
    // Zeroing the countdown lets the next number get its code at once.
    this._resend.start(0);
  }
}
