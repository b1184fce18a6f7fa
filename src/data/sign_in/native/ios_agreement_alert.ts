/*
 * Computes the frames of the agreement alert from measured text, working outwards: text heights
 * place the button row, the row fixes the box's height, and that height gives its position on the
 * screen. Frames inside the alert count from the box's own corner.
 */
import type { MeasureText } from '../../../platform/text_size.ts';
import { measureText } from '../../../platform/text_size.ts';
import type { LoginLayout } from './login_layout.ts';

export interface AlertTexts {
  readonly title: string;
  /** The agreement's sentence around the name of a carrier's terms. */
  readonly sentence: (terms: string) => string;
  readonly button: string;
  readonly cancel: string;
}

const carrierTerms = ['中国移动统一认证服务条款', '联通统一认证服务条款', '中国电信天翼账号服务与隐私协议'];

/** On iOS the kit sizes nothing itself: each frame, as x, y, width and height, must fit whichever carrier it is. */
export function iosAgreementAlert(layout: LoginLayout, texts: AlertTexts, measure: MeasureText = measureText) {
  const { width, height, topInset, bottomInset, english } = layout;
  // Leaves 24 outside the box and 24 inside it on either side: a width of 390 gives a box of 342
  // and an inner width of 294.
  const inner = Math.min(width - 48, 360) - 48;
  const size = (text: string, fontSize: number, within?: number) =>
    measure(text, `${fontSize}px "PingFang SC"`, within);
  const title = Math.ceil(size(texts.title, 17, inner).height);
  const body = Math.ceil(Math.max(...carrierTerms.map((terms) => size(texts.sentence(terms), 15, inner).height)));
  const padded = (textWidth: number, most: number) =>
    english ? Math.min(Math.ceil(textWidth) + 20, most) : Math.ceil(textWidth) + 32;
  // Settled before the other button, which gets the rest. In English with an inner width of 294,
  // cancel takes at most 98 and the button at most 184.
  const cancel = padded(size(texts.cancel, 17).width, Math.floor(inner / 3));
  const button = padded(size(texts.button, 17, inner).width, inner - cancel - 12);

  // The content ends at title + body + 56, and 20 more separate it from the buttons.
  const [buttonLeft, buttonTop] = [inner - button + 24, title + body + 76];
  const [boxWidth, boxHeight] = [inner + 48, buttonTop + 72];
  const top = Math.round(topInset + (height - topInset - bottomInset - boxHeight) / 2);
  return {
    frames: {
      superViewFrame: [Math.round((width - boxWidth) / 2), top, boxWidth, boxHeight],
      alertViewFrame: [0, 0, boxWidth, boxHeight],
      titleFrame: [24, 24, inner, title + 4],
      contentFrame: [24, title + 44, inner, body + 12],
      buttonFrame: [buttonLeft, buttonTop, button, 48],
    },
    cancelFrame: [buttonLeft - cancel - 12, buttonTop, cancel, 48],
  };
}
