/*
 * Keeps the texts of the password form and turns them into one write. Saving first trades the SMS
 * code for a proof, then sends the password with it; the proof outlives a failed write, so a retry
 * need not verify the code again. It is dropped as soon as it no longer fits the code or the
 * service refuses it.
 */
import type { ApiException } from '../../../data/api/api_exception.ts';
import { serviceCode } from '../../../data/api/service_code.ts';
import { changePasswordWithProof, setFirstPassword } from '../../../data/session/password_calls.ts';
import { validatePassword } from '../../../data/session/validate_password.ts';
import type { IdentityOperation } from '../../../data/sign_in/identity_coordinator.ts';
import { isSmsCode } from '../../../data/sign_in/sign_in_calls.ts';
import type { ViewContext } from '../../../ui/view_context.ts';
import { type SecurityFormInputs, SecurityFormState } from './security_form_state.ts';

type Field = 'code' | 'password' | 'confirmation';

/** Sets the first password or a new one, for whoever has the code sent to the account's number. */
export class SecurityPasswordState extends SecurityFormState<Field> {
  /**
   * Initializers run after the base constructor, which has set identities by then.
   */
  readonly phone = this.identities.forProvider('phone');
  readonly first = !this.identities.passwordSet;
  private readonly _operation: IdentityOperation = this.first ? 'set_password' : 'change_password';
  private _proof: string | undefined;

  constructor(context: ViewContext, inputs: SecurityFormInputs) {
    super(context, inputs, { code: '', password: '', confirmation: '' });
  }

  /**
   * An empty confirmation is no mismatch yet, so no error shows before the second field is begun;
   * canSave is still false then.
   */
  get mismatch(): boolean {
    const { password, confirmation } = this.texts;
    return confirmation !== '' && confirmation !== password;
  }

  get canSave(): boolean {
    const { code, password, confirmation } = this.texts;
    const acceptable = validatePassword(password, false) === undefined && confirmation === password;
    return !this.locked && this.phone !== undefined && acceptable && isSmsCode(code);
  }

  /**
   * Editing a password keeps the proof, as it depends on the code alone.
   */
  override edit(field: Field, text: string): void {
    if (field === 'code') this._proof = undefined;
    super.edit(field, text);
  }

  sendCode(): Promise<boolean> {
    this._proof = undefined;
    return this.send('current', () => this.coordinator.sendCurrentSms(this._operation));
  }

  async save(): Promise<void> {
    if (!this.canSave) return;
    const { coordinator, first, texts } = this;
    const { tr } = this.context;
    const store = first ? setFirstPassword : changePasswordWithProof;
    await this.perform(async () => {
      // If verifying throws, nothing is assigned and the next save tries again.
      const proof = (this._proof ??= await this.proveCurrentPhone(texts.code, this._operation));
      await this.write(
        () => store(coordinator.session, coordinator.check(), texts.password, proof),
        first ? tr('账号密码已设置', 'Account password set') : tr('密码已修改', 'Password changed'),
      );
    });
  }

  protected override handleError({ code }: ApiException): void {
    if (code === serviceCode.unproven) this._proof = undefined;
  }
}
