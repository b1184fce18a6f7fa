/*
 * Runs one WeChat authorization at a time: it registers the app, checks that WeChat is installed,
 * starts to listen, and then asks for a code. The answer does not come back from that request but
 * through the listener, and is matched by its state. Answer, timeout, failure and close all meet
 * in the run's `end`, of which the first call counts. A generation number, raised at the start and
 * at the end of a run and by close, stops steps that wake up too late.
 */
import { Endings } from '../../../common/async/endings.ts';
import { TimeoutError, withTimeLimit } from '../../../common/async/time_limit.ts';
import { ApiException, SessionChangedException } from '../../api/api_exception.ts';
import { serviceCode } from '../../api/service_code.ts';
import type { AuthCredential, AuthProvider } from '../auth_provider.ts';
import type { AuthAttempt } from '../auth_replies.ts';
import type { DriverOptions } from './native_auth_config.ts';
import { callLimit, wechatConfigured } from './native_auth_config.ts';
import type { NativeAuthDriver } from './native_auth_driver.ts';
import type { WechatSdkAuthPort } from './wechat_sdk_auth_port.ts';

const answerLimit = 120_000;

/** One authorization. It ends once: with a credential, with none, or with a failure. */
interface WechatRun {
  readonly state: string;
  readonly endings: Endings;
  readonly end: (result: AuthCredential | ApiException | undefined) => void;
}

/** Signs in through the WeChat app, which answers with a code for the service. */
export class WechatAuthDriver implements NativeAuthDriver {
  private _run: WechatRun | undefined;
  private _generation = 0;

  constructor(
    private readonly _options: DriverOptions,
    private readonly _port: WechatSdkAuthPort,
  ) {}

  async available(provider: AuthProvider): Promise<boolean> {
    return provider === 'wechat' && wechatConfigured(this._options);
  }

  async installedForLogin(): Promise<boolean> {
    if (!wechatConfigured(this._options)) return false;
    // Uses the present generation without raising it, so a probe does not disturb a run. If a run
    // starts or close is called meanwhile, the probe's next check fails and it answers false.
    return this._checkInstalled(this._generation).then(
      () => true,
      () => false,
    );
  }

  async authorize(provider: AuthProvider, { state }: AuthAttempt): Promise<AuthCredential | undefined> {
    if (provider !== 'wechat' || !wechatConfigured(this._options)) {
      throw new ApiException(serviceCode.methodUnavailable, '微信登录暂未配置，请使用其他方式');
    }
    if (this._run) throw new ApiException(-1, '登录正在进行，请稍候');
    if (!state) throw new ApiException(serviceCode.invalidCredential, '微信授权参数不完整');
    return new Promise((resolve, reject) => {
      const run: WechatRun = {
        state,
        endings: new Endings(),
        // The run is cleared first, so a second ending finds another run or none and does nothing.
        // The raised generation stops an opening that is still waiting, and disposing removes the
        // listener and the timer.
        end: (result) => {
          if (this._run !== run) return;
          this._run = undefined;
          this._generation++;
          run.endings.dispose();
          if (result instanceof ApiException) reject(result);
          else resolve(result);
        },
      };
      this._run = run;
      // The promise is settled through `end` alone, so an opening that fails after the run has
      // ended has no effect.
      this._open(run, ++this._generation).catch((error: unknown) => run.end(openingFailure(error)));
    });
  }

  async close(): Promise<void> {
    // Raised even when no run is open, so that an installation check under way stops too.
    this._generation++;
    this._run?.end(undefined);
  }

  private async _open({ state, endings, end }: WechatRun, generation: number): Promise<void> {
    await this._checkInstalled(generation);
    // Nothing is awaited from here until the listener and the timer are registered for disposal,
    // so a close can't slip in between and leave them behind.
    this._check(generation);
    let sawOtherState = false;
    // Listening starts before the request, so that a quick answer is not missed. Without consent
    // an answer is ignored, and the run goes on until it is closed or times out.
    const stopListening = this._port.subscribe((answer) => {
      const { errCode, code } = answer;
      if (!this._options.consentAllowed()) return;
      // It may be the late answer to an earlier request, or a forged one; ours can still come.
      if (answer.state !== state) sawOtherState = true;
      else if (errCode === -2) end(undefined);
      else if (errCode === 0 && typeof code === 'string' && code !== '')
        end({ provider: 'wechat', fields: { code, state } });
      else end(new ApiException(serviceCode.invalidCredential, '微信未完成授权，请重新选择登录方式'));
    });
    const giveUp = () =>
      end(
        sawOtherState
          ? new ApiException(serviceCode.invalidCredential, '微信授权回调不匹配，请重新登录')
          : new ApiException(serviceCode.unproven, '微信授权超时，请重新登录'),
      );
    // Starts before the request, so the 120 seconds include the time it takes to open WeChat.
    const timer = setTimeout(giveUp, answerLimit);
    endings.add(stopListening);
    endings.add(() => clearTimeout(timer));
    // This waits just for the request to be accepted, for at most 8 seconds. A refusal throws and
    // ends the run by way of authorize.
    await this._require(
      generation,
      () => this._port.authorize('snsapi_userinfo', state),
      '无法打开微信授权，请使用其他方式',
    );
  }

  private async _checkInstalled(generation: number): Promise<void> {
    await this._require(
      generation,
      () => this._port.register(this._options.config),
      '微信登录初始化失败，请使用其他方式',
    );
    await this._require(generation, () => this._port.isInstalled(), '请先安装微信，或使用短信登录');
  }

  private async _require(generation: number, call: () => Promise<boolean>, refusal: string): Promise<void> {
    this._check(generation);
    // The checks stand on both sides of the wait: the first keeps a stale step from calling the
    // kit, and the second stops it when a close or a withdrawn consent came in the meantime.
    if (!(await withTimeLimit(call(), callLimit))) throw new ApiException(serviceCode.methodUnavailable, refusal);
    this._check(generation);
  }

  private _check(generation: number): void {
    if (generation !== this._generation) throw new SessionChangedException();
    if (!this._options.consentAllowed()) throw new ApiException(-1, '请先同意隐私政策');
  }
}

/**
 * Refusals from the checks keep their own message. A call that ran out of time is told apart from
 * one that broke, and the raw error is not shown to the reader.
 */
function openingFailure(error: unknown): ApiException {
  if (error instanceof ApiException) return error;
  if (error instanceof TimeoutError) return new ApiException(serviceCode.unproven, '微信授权调用超时，请重新登录');
  return new ApiException(serviceCode.invalidCredential, '微信授权失败，请重新选择登录方式');
}
