/*
 * Computes the frames of the sign-in page from the screen's size, working upwards from the foot:
 * the agreement first, then the buttons stacked above it, then the number and what hangs on it.
 * The logo and the name are placed from the page's height instead, and the close button from the
 * top inset. It keeps no state, so equal screens give equal frames.
 */
import { clamp } from '../../../common/clamp.ts';

export type Frame = Readonly<Record<'left' | 'top' | 'width' | 'height', number>>;

export interface LoginScreen {
  readonly width: number;
  readonly height: number;
  readonly topInset: number;
  readonly bottomInset: number;
  readonly ios: boolean;
  readonly showWechat?: boolean;
  readonly english?: boolean;
  readonly textScale?: number;
  /** The height that the agreement's text needs. */
  readonly privacyContentHeight?: number;
  /** Below it the page scrolls. Absent: what the carrier's page needs. */
  readonly leastHeight?: number;
}

type FrameName =
  'logo' | 'name' | 'number' | 'change' | 'slogan' | 'main' | 'wechat' | 'apple' | 'other' | 'privacy' | 'close';

/** Where everything stands on the carrier's page, and on the app's own beneath it, so that nothing jumps between them. */
export interface LoginLayout extends LoginScreen, Readonly<Record<FrameName, Frame>> {
  /** More than the screen's where that is too low for everything. */
  readonly effectiveHeight: number;
  readonly scale: number;
}

export const LoginLayout = {
  compute(screen: LoginScreen): LoginLayout {
    const { ios, showWechat, textScale = 1, privacyContentHeight = 0, leastHeight = 740 } = screen;
    const width = Math.round(screen.width);
    const scale = clamp(textScale, 1, 2);
    // Larger text needs a taller page: at a scale of 1.5 the least height is 740 + 200 = 940, so a
    // screen of 844 scrolls.
    const effectiveHeight = Math.max(screen.height, leastHeight + 400 * (scale - 1));
    const row = (top: number, height: number) => ({ left: 24, top, width: width - 48, height });
    const buttonHeight = Math.round(52 * scale);
    const buttonAbove = ({ top }: Frame, gap = 14) => row(top - gap - buttonHeight, buttonHeight);

    const privacyWidth = Math.min(300, width - 48);
    // Rounded up so that the text is not cut: a need of 67.5 gives 68, and everything stacked
    // above moves up by 24.
    const privacyHeight = Math.ceil(Math.max(44 * scale, privacyContentHeight));
    const privacy = {
      left: Math.round((width - privacyWidth) / 2),
      top: effectiveHeight - screen.bottomInset - 16 - privacyHeight,
      width: privacyWidth,
      height: privacyHeight,
    };
    const other = row(privacy.top - 48, 44);
    const apple = buttonAbove(other, 12);
    // An absent button takes no room; its frame falls on a neighbour's. On a 390 by 844 Android
    // phone with a bottom inset of 34, apple, wechat and main all have their top at 638. With
    // WeChat shown, main rises to 638 - 14 - 52 = 572.
    const wechat = ios ? buttonAbove(apple) : apple;
    const main = showWechat ? buttonAbove(wechat) : wechat;
    const number = { left: 0, top: main.top - 84, width, height: 40 };
    const logo = { left: (width - 128) / 2, top: 0.22 * effectiveHeight - 64, width: 128, height: 128 };
    return {
      ...screen,
      width,
      scale,
      effectiveHeight,
      privacy,
      other,
      apple,
      wechat,
      main,
      number,
      change: { left: Math.round(Math.min(width - 76, width / 2 + 96)), top: number.top + 8, width: 52, height: 24 },
      slogan: row(number.top + 44, 18),
      logo,
      name: row(logo.top + 110, 44 * scale),
      close: { left: 12, top: screen.topInset + 4, width: 44, height: 44 },
    };
  },
};
