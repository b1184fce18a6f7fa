/*
 * Drives linking or changing a phone number. Each code is exchanged for something lasting, the old
 * number's for a proof and the new number's for a ticket, and save then writes with what it has
 * gathered. Both survive a failed save so the next try need not verify again, but they are dropped
 * as soon as the text or code they rest on changes. A waiting period set by the service locks the
 * whole form.
 */
import type { ApiException } from '../../../data/api/api_exception.ts';
import { serviceCode } from '../../../data/api/service_code.ts';
import type { IdentityTicket } from '../../../data/sign_in/auth_replies.ts';
import type { IdentityOperation } from '../../../data/sign_in/identity_coordinator.ts';
import { isSmsCode } from '../../../data/sign_in/sign_in_calls.ts';
import type { ViewContext } from '../../../ui/view_context.ts';
import { isPhoneNumber, type SecurityFormInputs, SecurityFormState } from './security_form_state.ts';

type Field = 'currentCode' | 'newPhone' | 'newCode';

/** Links a number, or changes the linked one. What has been verified is kept for the next try. */
export class PhoneBindingState extends SecurityFormState<Field> {
  readonly current = this.identities.forProvider('phone');
  private readonly _operation: IdentityOperation = this.current ? 'change_phone' : 'bind_identity';
  private _availableAt = this.identities.phoneChangeAvailableAt;
  private _awaitedCode: Field = this.current ? 'currentCode' : 'newCode';
  private _proof: string | undefined;
  private _ticket: IdentityTicket | undefined;

  constructor(context: ViewContext, inputs: SecurityFormInputs) {
    super(context, inputs, { currentCode: '', newPhone: '', newCode: '' });
  }

  /** Until when the service allows no further change. */
  get coolingUntil(): Date | undefined {
    // Compared with the clock on every read, so the lock ends by itself once the time has passed.
    return this._availableAt && Date.now() < this._availableAt.getTime() ? this._availableAt : undefined;
  }

  override get locked(): boolean {
    return super.locked || this.coolingUntil !== undefined;
  }

  /** The field whose code was asked for last: the phone must not offer it to the other one. */
  get awaitedCode(): Field {
    return this._awaitedCode;
  }

  /**
   * Includes the number, so a countdown started for one number does not hold up sending to
   * another.
   */
  get newSlot(): string {
    return `new:${this.texts.newPhone}`;
  }

  get hasNewPhone(): boolean {
    return isPhoneNumber(this.texts.newPhone);
  }

  get canSave(): boolean {
    const { currentCode, newCode } = this.texts;
    // The old number's code is required only when there is an old number; linking a first one
    // needs just the new number and its code.
    return !this.locked && this.hasNewPhone && isSmsCode(newCode) && (!this.current || isSmsCode(currentCode));
  }

  override edit(field: Field, text: string): void {
    // The proof rests on the current code alone, the ticket on the new number and its code, so an
    // edit discards only the one it affects.
    if (field === 'currentCode') this._proof = undefined;
    else this._ticket = undefined;
    // A code typed so far was sent to the previous number and is worthless for this one.
    if (field === 'newPhone') this.setTexts({ newCode: '' });
    super.edit(field, text);
  }

  sendOld(): Promise<boolean> {
    // Asking for a new code makes save verify again instead of relying on the proof from the last
    // one.
    this._proof = undefined;
    this._awaitedCode = 'currentCode';
    return this.send('current', () => this.coordinator.sendCurrentSms(this._operation));
  }

  sendNew(): Promise<boolean> {
    this._ticket = undefined;
    this._awaitedCode = 'newCode';
    return this.send(this.newSlot, () => this.coordinator.sendSms(this._newNumber, 'bind', this._operation));
  }

  async save(): Promise<void> {
    if (!this.canSave) return;
    const { coordinator, current, texts, _operation: operation } = this;
    const { tr } = this.context;
    await this.perform(async () => {
      // The ??= skips a step that already succeeded. If the old number was proved but the new code
      // was wrong, the next save goes straight to verifying the new code.
      if (current) this._proof ??= await this.proveCurrentPhone(texts.currentCode, operation);
      this._ticket ??= await coordinator.verifySms(texts.newCode, 'bind', operation, this._newNumber);
      // The proof is added only for a change. Spreading an undefined current adds nothing, so a
      // first link sends the ticket's body alone.
      const body = { ...this._ticket.body, ...(current && { reauth_proof: this._proof }) };
      await this.write(
        () => coordinator.write(current ? '/me/phone/change' : '/me/identities', 'POST', body),
        current ? tr('手机号已更换', 'Phone number changed') : tr('手机号已绑定', 'Phone number linked'),
      );
    });
  }

  protected override handleError({ code, phoneChangeAvailableAt }: ApiException): void {
    // Errors that name no date keep the one already known, so an unrelated failure does not lift
    // the lock.
    this._availableAt = phoneChangeAvailableAt ?? this._availableAt;
    // The service no longer accepts what was verified, so keeping it would make every further save
    // fail the same way.
    if (code === serviceCode.unproven) this._proof = this._ticket = undefined;
  }

  private get _newNumber(): string {
    return `+86${this.texts.newPhone}`;
  }
}
