/*
 * Draws the home view from a layout that `state.native` computes, and feeds two measurements back
 * into that computation. The height of the agreement row and the text scale go to
 * `native.measured`, which merges them with the page size reported by the enclosing page; a new
 * layout then positions the logo, name, buttons and agreement. Taps go to `native.signIn` for
 * one-tap, WeChat and Apple, and to `state` for the rest. While `blocked` is set, a status block
 * is shown and the view stays scrolled to its top.
 */
import { useLayoutEffect, useRef } from 'react';
import appleIcon from '../../../assets/brand/vuna-login-apple.svg?url';
import closeIcon from '../../../assets/brand/vuna-login-close.svg?url';
import wechatIcon from '../../../assets/brand/vuna-login-wechat.svg?url';
import symbol from '../../../assets/brand/vuna-symbol-flat.svg?url';
import { Icon } from '../../ui/controls/icons.tsx';
import { entrance } from '../../ui/entrance.ts';
import { useViewContext } from '../../ui/view_context.ts';
import { AgreementRow } from './agreement_row.tsx';
import styles from './home_view.module.css';
import { Feedback, LoginButton, StatusBlock } from './login_elements.tsx';
import type { SignInState } from './sign_in_state.ts';

/** Beyond a phone's width the buttons would only grow longer. */
const widest = 480;
/** Down to this height the mark, a message and one button fit. The carrier's page needs more, and never shows there. */
const leastHeight = 520;
/**
 * Height in pixels that WeChat or Apple adds to `leastHeight` when its button is shown.
 */
const anotherButton = 66;

/** The first view of the sign-in page, on the same frames as the carrier's page. */
export function HomeView({ state }: { readonly state: SignInState }) {
  const { tr } = useViewContext();
  const { native, disabled, login, blocked } = state;
  // These two conditions must match the `showWechat` and `ios` values that `native.layout` passes
  // on, because those decide below which buttons are drawn. Apple counts by platform alone, even
  // while `native.enabled('apple')` is false.
  const others = Number(native.enabled('wechat')) + Number(login.platform === 'ios');
  // The width is capped, so a page 800 wide is laid out at 480 and one 390 wide stays at 390. On
  // iOS with WeChat enabled the least height is 520 + 2 * 66 = 652; with neither it is 520. When
  // `blocked`, no least height is given, and the layout falls back to the height that the
  // carrier's page needs.
  const layout = native.layout(widest, blocked ? undefined : leastHeight + others * anotherButton);
  const frames = useRef<HTMLDivElement>(null);
  const agreement = useRef<HTMLDivElement>(null);

  useLayoutEffect(() => {
    const row = agreement.current!;
    // Its height also tells when the reader has changed the size of all text.
    const measure = () => {
      // Taken relative to the usual root size of 16 pixels: a root font of 20 pixels gives 1.25.
      // `native` starts the carrier's page only if the resulting layout has a scale of exactly 1.
      const textScale = parseFloat(getComputedStyle(document.documentElement).fontSize) / 16;
      // More than a store: `measured` also announces a change and calls `restore`, which may start
      // one-tap sign-in if it was wanted and everything now fits.
      native.measured({ privacyContentHeight: row.offsetHeight, textScale });
    };
    // No first call of `measure` is needed here, since a ResizeObserver reports once after
    // `observe` begins. The row must be rendered in every state, or the ref would be null when
    // this effect runs.
    const observer = new ResizeObserver(measure);
    observer.observe(row);
    return () => observer.disconnect();
  }, [native]);

  // A low screen would show the mark alone, with no sign that the buttons and the agreement lie below it.
  const scrollTop = blocked ? 0 : layout.effectiveHeight - layout.height;
  // The scrolling box is the parent element that the page puts around this view, so `frames` has
  // to stay its direct child. With an effective height of 652 on a layout height of 600 it scrolls
  // down by 52; when both are equal it stays at 0. The effect depends on the number alone, so
  // other renders leave the reader's own scrolling as it is.
  useLayoutEffect(() => void frames.current!.parentElement!.scrollTo(0, scrollTop), [scrollTop]);

  // Beneath a native page nothing may change its look.
  const button = { disabled, steady: native.running };
  const closeLabel = tr('返回继续阅读', 'Return to reading');
  // In the one-tap button `disabled` follows the spread of `button` and so overrides it; placed
  // before the spread, a refused one-tap would stay tappable. The close button ignores the general
  // `disabled` and is held back only while the page is exiting or the carrier's page is closing.
  return (
    <>
      <div ref={frames} className={styles.frames} style={{ width: layout.width, height: layout.effectiveHeight }}>
        <img style={layout.logo} src={symbol} alt="" data-testid="login-brand" />
        <h1 {...entrance} className={styles.name} style={layout.name}>
          Vuna
        </h1>
        <div className={styles.news} style={{ top: layout.name.top + layout.name.height + 12 }}>
          {blocked && <StatusBlock state={state} />}
          <Feedback state={state} />
        </div>
        <div style={layout.main}>
          {native.enabled('phoneOneclick') ? (
            <LoginButton
              {...button}
              primary
              disabled={disabled || native.oneClickRefused}
              label={tr('手机号一键登录', 'One-tap phone sign-in')}
              onTap={() => native.signIn('phoneOneclick')}
              testId="login-phone_oneclick"
            />
          ) : (
            <LoginButton
              {...button}
              primary
              label={tr('手机号登录', 'Sign in with phone')}
              onTap={() => state.chooseMethod('sms')}
              testId="login-phone-sms"
            />
          )}
        </div>
        {layout.showWechat && (
          <div style={layout.wechat}>
            <LoginButton
              {...button}
              icon={wechatIcon}
              label={tr('微信登录', 'Sign in with WeChat')}
              onTap={() => native.signIn('wechat')}
              testId="login-wechat"
            />
          </div>
        )}
        {layout.ios && (
          <div style={layout.apple}>
            <LoginButton
              {...button}
              icon={appleIcon}
              label={tr('Apple 登录', 'Sign in with Apple')}
              onTap={() => native.signIn('apple')}
              testId="login-apple"
            />
          </div>
        )}
        <button
          type="button"
          className={styles.other}
          style={layout.other}
          disabled={disabled}
          data-testid="other-login-methods"
          onClick={() => state.offerOtherMethods()}
        >
          {tr('其他登录方式', 'Other sign-in methods')}
          <Icon name="chevron-right" size={16} />
        </button>
        <div style={layout.privacy}>
          <AgreementRow ref={agreement} state={state} />
        </div>
      </div>
      <button
        type="button"
        className={styles.close}
        style={layout.close}
        title={closeLabel}
        aria-label={closeLabel}
        disabled={state.exiting || native.closing}
        data-testid="login-close"
        onClick={() => state.close()}
      >
        <img src={closeIcon} alt="" width={23} height={23} />
      </button>
    </>
  );
}
