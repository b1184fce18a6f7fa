import { Endings } from '../../common/async/endings.ts';
import { withTimeLimit } from '../../common/async/time_limit.ts';
import { serviceCode } from '../../data/api/service_code.ts';
import type { AuthCapabilities } from '../../data/sign_in/auth_capabilities.ts';
import type { AuthProvider } from '../../data/sign_in/auth_provider.ts';
import { LoginLayout, type LoginScreen } from '../../data/sign_in/native/login_layout.ts';
import { type NativeLoginPageAction, presentationOf } from '../../data/sign_in/native/native_auth_driver.ts';
import { showVunaToast } from '../../ui/layers/vuna_toast.tsx';
import type { SignInState } from './sign_in_state.ts';
import { type Message, unavailableMessage } from './sign_in_texts.ts';

/** What the page has measured of itself. */
export type PageMetrics = Omit<LoginScreen, 'ios' | 'showWechat' | 'english' | 'leastHeight'>;

const closeUnconfirmed: Message = [
  '授权页关闭未确认，请重试',
  'Could not confirm that authorization closed. Try again.',
];

/**
 * One-tap, WeChat and Apple on the sign-in page. The carrier's own page lies over the home view whenever it can: it
 * makes way for whatever the reader does beneath it, and comes back afterwards. In a browser all this rests.
 */
export class NativeMethods {
  /** The carrier's page is to come back as soon as the home view is free. */
  wanted = false;
  private readonly _endings = new Endings();
  private readonly _available = new Set<AuthProvider>();
  private _metrics: PageMetrics = { width: 0, height: 0, topInset: 0, bottomInset: 0 };
  private _run: { readonly provider: AuthProvider; readonly done: Promise<unknown> } | undefined;
  private _pendingAction: NativeLoginPageAction | undefined;
  private _closing = false;
  private _closeUnconfirmed = false;
  private _oneClickRefused = false;

  constructor(private readonly _page: SignInState) {}

  start(): void {
    const { login, context } = this._page;
    const presentation = presentationOf(login.driver);
    if (!presentation) return;
    const restore = () => this.restore();
    context.navigator.addListener(restore);
    this._endings.add(() => context.navigator.removeListener(restore));
    this._endings.add(presentation.loginAgreementChanges.listen((agreed) => this._run && this._page.setAgreed(agreed)));
    this._endings.add(
      presentation.loginPageActions.listen((action) => {
        if (this._closing) return;
        this._pendingAction = action;
        void this._carryOutAction();
      }),
    );
  }

  get running(): boolean {
    return this._run !== undefined;
  }

  get pageUp(): boolean {
    const { login, method } = this._page;
    return (
      this._run?.provider === 'phoneOneclick' && this._presents && method === 'home' && login.phase === 'authorizing'
    );
  }

  get closing(): boolean {
    return this._closing;
  }

  /** The service takes no one-tap sign-in for as long as this page lives. */
  get oneClickRefused(): boolean {
    return this._oneClickRefused;
  }

  enabled(provider: AuthProvider): boolean {
    return this._available.has(provider) && (this._page.login.capabilities?.offers(provider) ?? false);
  }

  /** For the page's whole width, and as high as the carrier's page has to be, unless less is given. */
  layout(maxWidth = Infinity, leastHeight?: number): LoginLayout {
    const { login, context } = this._page;
    return LoginLayout.compute({
      ...this._metrics,
      width: Math.min(this._metrics.width, maxWidth),
      ios: login.platform === 'ios',
      showWechat: this.enabled('wechat'),
      english: context.isEnglish,
      leastHeight,
    });
  }

  measured(metrics: Partial<PageMetrics>): void {
    this._metrics = { ...this._metrics, ...metrics };
    this._page.changed();
    this.restore();
  }

  /** Asks the kits what they can do now; none is touched while newer agreements wait. */
  async findOut(capabilities: AuthCapabilities): Promise<void> {
    const { login, context } = this._page;
    if (context.route.closing) return;
    const offered = (provider: AuthProvider) => capabilities.provider(provider).enabled;
    const canUse = async (provider: AuthProvider) =>
      offered(provider) && withTimeLimit(login.canUseNative(provider), 6000).catch(() => false);
    const probed = login.requiresPolicyConsent(capabilities)
      ? undefined
      : await login.driver.probeLoginAvailability?.(offered('phoneOneclick'), offered('wechat'));
    if (probed?.oneclick ?? (await canUse('phoneOneclick'))) this._available.add('phoneOneclick');
    if (probed?.wechat ?? (await canUse('wechat'))) this._available.add('wechat');
    if (await canUse('apple')) this._available.add('apple');
    this._page.changed();
    if (this._fits && this.enabled('phoneOneclick') && !this._page.disabled) this.bringBack();
  }

  bringBack(): void {
    this.wanted = true;
    this.restore();
  }

  restore(): void {
    const { uncovered, disabled } = this._page;
    const possible = !this._oneClickRefused && this._fits && this.enabled('phoneOneclick');
    if (!this.wanted || !possible || !uncovered || disabled || this._run || this._closeUnconfirmed) return;
    this.wanted = false;
    void this.signIn('phoneOneclick');
  }

  /** Comes before everything that the reader does on the page itself; tells whether that may go on. */
  async makeWay(): Promise<boolean> {
    const page = this._page;
    if (page.disabled) return false;
    if (!this.pageUp && !this._closeUnconfirmed) return true;
    const done = this._run?.done;
    this._closing = this._closeUnconfirmed = true;
    this.wanted = false;
    page.changed();
    try {
      await page.login.cancel();
      await done;
      this._closeUnconfirmed = false;
    } catch {
      // The next touch tries again.
    }
    this._closing = false;
    this._pendingAction = undefined;
    page.tell(this._closeUnconfirmed ? closeUnconfirmed : undefined);
    return page.showing && !this._closeUnconfirmed;
  }

  async signIn(provider: AuthProvider): Promise<void> {
    const page = this._page;
    const { login, context } = page;
    const isOneclick = provider === 'phoneOneclick';
    if (!(await this.makeWay()) || this._run || !page.uncovered || (isOneclick && this._oneClickRefused)) return;
    if (!this.enabled(provider)) {
      const reason = unavailableMessage(login.capabilities?.provider(provider));
      page.tell(reason);
      return void showVunaToast(context, context.tr(...reason));
    }
    const presentation = isOneclick ? presentationOf(login.driver) : undefined;
    if (presentation && !this._fits) {
      await page.chooseMethod('sms');
      return page.tell(['当前显示尺寸请使用验证码登录', 'Use SMS sign-in with the current display size']);
    }
    presentation?.configureLoginPresentation(this.layout(), page.agreed);

    // The carrier's page asks for the agreement itself.
    const done = page.signIn(() => login.loginNative(provider, page.confirmSwitch, page.agreed), !presentation);
    this._run = { provider, done };
    page.changed();
    const failure = await done;
    this._run = undefined;
    const code = typeof failure === 'object' ? failure.code : undefined;
    if (code === serviceCode.methodUnavailable || code === serviceCode.methodFailed) this._available.delete(provider);
    if (isOneclick && (code === serviceCode.oneTapLimit || code === serviceCode.oneTapUnavailable))
      this._oneClickRefused = true;
    page.changed();
    if (!this._closing) await this._carryOutAction();
  }

  dispose(): void {
    this._endings.dispose();
  }

  private get _presents(): boolean {
    return presentationOf(this._page.login.driver) !== undefined;
  }

  /** The carrier's page can neither scroll nor take larger letters. */
  private get _fits(): boolean {
    const { effectiveHeight, height, scale } = this.layout();
    return this._presents && this._page.method === 'home' && effectiveHeight === height && scale === 1;
  }

  /** What the reader chose on the carrier's page waits until that page's run has ended. */
  private async _carryOutAction(): Promise<void> {
    const { _page: page, _pendingAction: action } = this;
    if (!action || this._run || page.login.busy || !page.showing) return;
    try {
      if (page.login.phase === 'failed') await page.login.cancel();
    } catch {
      return page.tell(closeUnconfirmed);
    }
    this._pendingAction = undefined;
    this.wanted = action === 'changePhone' || action === 'password' || action === 'otherMethods';
    if (action === 'changePhone') await page.chooseMethod('sms');
    else if (action === 'password') await page.chooseMethod('password');
    else if (action === 'otherMethods') await page.offerOtherMethods();
    else if (action === 'close') await page.close();
    else if (action === 'wechat' || page.login.platform === 'ios') await this.signIn(action);
  }
}
