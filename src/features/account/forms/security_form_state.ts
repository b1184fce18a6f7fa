import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { parsePhoneNumber } from '../../../common/phone_number.ts';
import { ResendTimer } from '../../../common/resend_timer.ts';
import { ApiException } from '../../../data/api/api_exception.ts';
import { serviceCode } from '../../../data/api/service_code.ts';
import type { AuthIdentities } from '../../../data/session/auth_identities.ts';
import { AccountAction } from '../../../data/sign_in/account_action.ts';
import type { IdentityCoordinator, IdentityOperation } from '../../../data/sign_in/identity_coordinator.ts';
import { showVunaToast } from '../../../ui/layers/vuna_toast.tsx';
import type { ViewContext } from '../../../ui/view_context.ts';
import { failureText, leavesInDoubt } from '../account_failures.ts';

export interface SecurityFormInputs {
  /** Its flow has begun; whoever opens the page closes it. */
  readonly coordinator: IdentityCoordinator;
  readonly identities: AuthIdentities;
}

const longestWait = 300;

export const isPhoneNumber = (digits: string) => parsePhoneNumber(digits) !== undefined;

/** A form inside an identity flow: its texts, one action at a time, its countdowns, and a write that is sent once. */
export abstract class SecurityFormState<Field extends string> extends ChangeNotifier {
  readonly identities: AuthIdentities;
  protected readonly coordinator: IdentityCoordinator;
  protected readonly englishFallback: string = 'Could not complete the request. Try again.';
  private readonly _action: AccountAction;
  private readonly _resend = new ResendTimer();
  private _resultPending = false;

  constructor(
    protected readonly context: ViewContext,
    { coordinator, identities }: SecurityFormInputs,
    private _texts: Readonly<Record<Field, string>>,
  ) {
    super();
    this.coordinator = coordinator;
    this.identities = identities;
    this._action = new AccountAction(coordinator.login, () => !context.route.closing);
    for (const part of [this._action, this._resend]) part.addListener(() => this.notifyListeners());
  }

  get texts(): Readonly<Record<Field, string>> {
    return this._texts;
  }

  get busy(): boolean {
    return this._action.busy;
  }

  /** Nothing can be typed or sent. After a write whose outcome is in doubt, that stays so. */
  get locked(): boolean {
    return this.busy || this._resultPending;
  }

  get error(): string | undefined {
    const { failure } = this._action;
    if (!this._resultPending) return failure && failureText(this.context, failure, this.englishFallback);
    return this.context.tr(
      '操作结果待确认，请返回账号与安全刷新。请勿重复提交。',
      'The result is pending. Return to Account and Security and refresh before submitting again.',
    );
  }

  /** The seconds until another code may be sent to that number. */
  remaining(slot: string): number {
    return this._resend.remaining(slot);
  }

  /** What ties a text input to one of the texts. */
  field(name: Field) {
    return { value: this._texts[name], onChange: (text: string) => this.edit(name, text), readOnly: this.locked };
  }

  edit(field: Field, text: string): void {
    this.setTexts({ [field]: text } as Partial<Record<Field, string>>);
    this._action.clearFailure();
  }

  override dispose(): void {
    this._action.dispose();
    this._resend.dispose();
    super.dispose();
  }

  protected setTexts(changed: Partial<Record<Field, string>>): void {
    this._texts = { ...this._texts, ...changed };
    this.notifyListeners();
  }

  /** Sees each refusal before its text shows. */
  protected handleError(_error: ApiException): void {}

  /** Never throws; tells whether the action ran to its end. */
  protected async perform(action: () => Promise<void>): Promise<boolean> {
    if (this._resultPending) return false;
    const done = await this._action.run(async () => {
      try {
        this.coordinator.check();
        await action();
        return true;
      } catch (error) {
        if (error instanceof ApiException) this.handleError(error);
        throw error;
      }
    });
    return done === true && !this.disposed;
  }

  /** Asks for a code. `request` gives the seconds to wait for the next one, and so may a refusal. */
  protected countDown(slot: string, request: () => Promise<number>): Promise<boolean> {
    return this.perform(async () => {
      try {
        this._resend.start(await request(), slot);
      } catch (error) {
        const wait =
          error instanceof ApiException && error.code === serviceCode.askedTooOften && error.retryAfterSeconds;
        if (wait && wait <= longestWait) this._resend.start(wait, slot);
        throw error;
      }
    });
  }

  protected async send(slot: string, request: () => Promise<number>): Promise<boolean> {
    const sent = await this.countDown(slot, request);
    if (sent) showVunaToast(this.context, this.context.tr('验证码已发送', 'Code sent'));
    return sent;
  }

  /** The proof for a code that went to the account's own number. */
  protected async proveCurrentPhone(code: string, operation: IdentityOperation): Promise<string> {
    return this.coordinator.proof(await this.coordinator.verifyCurrentSms(code, operation), operation);
  }

  /** Makes the change that the form is for; then the page says `done` and closes with true. */
  protected async write(change: () => Promise<unknown>, done: string): Promise<void> {
    this.coordinator.check();
    if (this.disposed) return;
    try {
      await change();
    } catch (error) {
      if (leavesInDoubt(error)) this._resultPending = true;
      throw error;
    }
    if (this.disposed) return;
    showVunaToast(this.context, done);
    this.context.route.close(true);
  }
}
