/*
 * Finds out which of the account's own methods work on this device and turns the chosen one into a
 * ticket. Loading begins the flow, asks the service what is enabled, and selects the first usable
 * method. Submitting then runs as an action of the base form, whose lock and failure text it
 * shares. Changes in the loading and in the form both notify the same listeners.
 */
import type { AuthCapabilities } from '../../data/sign_in/auth_capabilities.ts';
import type { AuthProvider } from '../../data/sign_in/auth_provider.ts';
import { CapabilityWatch } from '../../data/sign_in/capability_watch.ts';
import type { IdentityOperation } from '../../data/sign_in/identity_coordinator.ts';
import type { ViewContext } from '../../ui/view_context.ts';
import { failureText } from './account_failures.ts';
import { isPhoneNumber, type SecurityFormInputs, SecurityFormState } from './forms/security_form_state.ts';

export interface IdentityAuthInputs extends SecurityFormInputs {
  readonly operation: IdentityOperation;
}

/** Has the owner prove the account again with one of its own methods. The page closes with the ticket. */
export class IdentityAuthState extends SecurityFormState<'phone' | 'code' | 'password'> {
  protected override readonly englishFallback = 'Could not verify your identity. Try again.';
  private readonly _capabilities = new CapabilityWatch(() => this._load());
  private readonly _operation: IdentityOperation;
  private _available: readonly AuthProvider[] = [];
  private _selected: AuthProvider | undefined;

  constructor(context: ViewContext, inputs: IdentityAuthInputs) {
    super(context, inputs, { phone: '', code: '', password: '' });
    this._operation = inputs.operation;
    this._capabilities.addListener(() => this.notifyListeners());
  }

  /**
   * Only what the account has linked is offered. The order matters, because loading preselects the
   * first available entry: a password comes before the phone methods when both exist.
   */
  get providers(): readonly AuthProvider[] {
    const { identities, coordinator } = this;
    const offered: AuthProvider[] = identities.passwordSet ? ['password'] : [];
    if (identities.forProvider('phone')) offered.push('phoneSms', 'phoneOneclick');
    if (identities.forProvider('wechat')) offered.push('wechat');
    if (identities.forProvider('apple') && coordinator.login.platform === 'ios') offered.push('apple');
    return offered;
  }

  get selected(): AuthProvider | undefined {
    return this._selected;
  }

  /**
   * A failed loading takes precedence over a failed action. Once loading has succeeded with
   * nothing selected, none of the linked methods can be used, and the text says so.
   */
  override get error(): string | undefined {
    const { capabilities, failure } = this._capabilities;
    if (failure) return failureText(this.context, failure, this.englishFallback);
    if (!capabilities || this._selected) return super.error;
    return this.context.tr(
      '当前已绑定的认证方式暂不可用，请稍后重试',
      'Your linked verification method is unavailable. Try again later.',
    );
  }

  get canSend(): boolean {
    return !this.locked && this.remaining('typed') === 0 && isPhoneNumber(this.texts.phone);
  }

  isAvailable(provider: AuthProvider): boolean {
    return this._available.includes(provider);
  }

  start(): Promise<void> {
    return this._capabilities.load();
  }

  select(provider: AuthProvider): void {
    if (this.busy || !this.isAvailable(provider)) return;
    this._selected = provider;
    this.notifyListeners();
  }

  /** The last failure stays in sight while it is mended. */
  override edit(field: 'phone' | 'code' | 'password', text: string): void {
    // Spreading false adds nothing, so the code is cleared only when the number changes: it was
    // sent to the earlier one.
    this.setTexts({ [field]: text, ...(field === 'phone' && { code: '' }) });
  }

  sendCode(): Promise<boolean> {
    return this.countDown('typed', () => this.coordinator.sendSms(this._phone, 'reauth', this._operation));
  }

  async submit(): Promise<void> {
    const { coordinator, texts, _selected: provider, _operation: operation } = this;
    if (!provider) return;
    await this.perform(async () => {
      const ticket = await (provider === 'phoneSms'
        ? coordinator.verifySms(texts.code, 'reauth', operation, this._phone)
        : coordinator.authenticate(provider, 'reauth', operation, texts.password));
      // The flow may end while the service replies. Checking again before closing keeps a ticket
      // from an ended flow from reaching the caller.
      coordinator.check();
      this.context.route.close(ticket);
    });
  }

  override dispose(): void {
    this._capabilities.dispose();
    super.dispose();
  }

  private get _phone(): string {
    return `+86${this.texts.phone}`;
  }

  /**
   * Enabled by the service is not enough for every method: all but the password and SMS must also
   * pass the device's own test. With a password and a phone linked but no one-tap support, this
   * leaves password and phoneSms, and selects password.
   */
  private async _load(): Promise<AuthCapabilities> {
    const { login } = this.coordinator;
    await this.coordinator.begin();
    const capabilities = await login.currentPolicyCapabilities();
    const available: AuthProvider[] = [];
    for (const provider of this.providers) {
      if (!capabilities.provider(provider).enabled) continue;
      const needsKit = provider !== 'password' && provider !== 'phoneSms';
      if (!needsKit || (await login.canUseNative(provider))) available.push(provider);
    }
    // The results are stored after the last wait and this check, so a loading that fails midway
    // leaves the earlier list and selection untouched.
    this.coordinator.check();
    this._available = available;
    this._selected = available[0];
    return capabilities;
  }
}
