/*
 * Turns a layout into the plain description of the sign-in page that is sent to the native kit,
 * together with a map from view ids to the reader's choices. Both come from one pass: a view that
 * is given an action enters its id in the map as it is built, so the page and the map can't
 * disagree. Frames are rounded on the way out, and the texts are Chinese unless the layout asks
 * for English. The prompt for a missing tick takes a different shape on iOS and on Android.
 */
import { clamp } from '../../../common/clamp.ts';
import { siteOrigin } from '../../../common/origins.ts';
import { iosAgreementAlert } from './ios_agreement_alert.ts';
import type { Frame, LoginLayout } from './login_layout.ts';
import type { NativeLoginPageAction } from './native_auth_driver.ts';

/** Pictures are named as the native app has them. */
const primaryImages = {
  normal: 'vuna_auth_primary',
  pressed: 'vuna_auth_primary_pressed',
  disabled: 'vuna_auth_primary_disabled',
};

/**
 * The carrier's page as the kit is told to draw it, and what a click on each of the app's own views means. The views'
 * ids carry the page's number.
 */
export function oneclickPage(layout: LoginLayout, agreed: boolean, sequence: number) {
  const { ios, width } = layout;
  const tr = (chinese: string, english: string) => (layout.english ? english : chinese);
  const actions = new Map<string, NativeLoginPageAction>();
  // The number keeps the ids of successive pages apart: the close button is `vuna-close-1` on the
  // first and `vuna-close-2` on the second, and a map knows just its own page's ids.
  const idOf = (key: string, action?: NativeLoginPageAction) => {
    const id = `vuna-${key}-${sequence}`;
    if (action) actions.set(id, action);
    return id;
  };
  // Without an action a view is not clickable and its id is not in the map, as with the logo and
  // the name. The look is spread last, so a field in it would win over the frame's.
  const view = (
    key: 'logo' | 'name' | 'close' | 'change' | 'wechat' | 'apple' | 'other',
    look: object,
    action?: NativeLoginPageAction,
  ) => ({
    id: idOf(key, action),
    clickable: action !== undefined,
    ...whole(layout[key]),
    ...look,
  });
  const button = (icon: string, text: string) => ({
    icon,
    iconSize: 20,
    text,
    textSize: 16,
    bold: true,
    cornerRadius: 8,
  });

  const otherMethods = tr('其他登录方式', 'Other sign-in methods');
  // The rows of the sheet have no frames, but they need ids in the map like the views. The SMS row
  // and the `change` view lead to the same action.
  const entries = [
    { id: idOf('method-sms', 'changePhone'), text: tr('手机验证码登录', 'Sign in with SMS') },
    { id: idOf('method-password', 'password'), text: tr('账号密码登录', 'Sign in with password') },
  ];
  // WeChat and Apple have to be left out where they are not offered, not just hidden: their frames
  // then coincide with another button's. Without WeChat its frame is that of the main button, and
  // its view would lie over it.
  const views = [
    view('logo', { image: 'vuna_auth_logo' }),
    view('name', { text: 'Vuna', textSize: 32, bold: true }),
    view('close', { icon: 'vuna_auth_close', iconSize: 23 }, 'close'),
    view('change', { text: tr('更换', 'Change'), textSize: 11, cornerRadius: 12 }, 'changePhone'),
    ...(layout.showWechat
      ? [view('wechat', button('vuna_auth_wechat', tr('微信登录', 'Sign in with WeChat')), 'wechat')]
      : []),
    ...(ios ? [view('apple', button('vuna_auth_apple', tr('Apple 登录', 'Sign in with Apple')), 'apple')] : []),
    view('other', { text: `${otherMethods} ›`, textSize: 14, sheet: { title: otherMethods, entries } }, 'otherMethods'),
  ];

  // The agreement is placed by its margins and has no height of its own here. On a 390 by 844
  // screen with a bottom inset of 34 they are 45 on the left, 390 - 45 - 300 = 45 on the right and
  // 844 - 750 - 44 = 50 at the foot. The foot is that of the effective height, which may lie below
  // the screen's.
  const { privacy } = layout;
  const legalPage = (name: string) => `${siteOrigin}/legal/${name}?embed=1&theme=light`;
  const page = {
    sequence,
    background: 'vuna_auth_white',
    navigationBar: false,
    kitLogo: false,
    statusBar: { transparent: true, darkContent: true },
    animated: false,
    rotates: false,
    number: { ...whole(layout.number), textSize: 30, bold: true },
    // The kit centres what stands at 0 on iOS, and at -1 on Android.
    slogan: { ...whole(layout.slogan), x: ios ? 0 : -1, textSize: 11 },
    signInButton: {
      ...whole(layout.main),
      ...(ios && { x: 0 }),
      text: tr('手机号一键登录', 'Sign in with phone'),
      textSize: 17,
      bold: true,
      images: primaryImages,
    },
    agreement: {
      x: privacy.left,
      right: Math.round(width - privacy.left - privacy.width),
      bottom: Math.round(layout.effectiveHeight - privacy.top - privacy.height),
      checkbox: {
        ticked: agreed,
        size: 16,
        offsetX: -6,
        ...(!ios && { offsetY: 0 }),
        images: { unchecked: 'vuna_auth_checkbox_unchecked', checked: 'vuna_auth_checkbox_checked' },
      },
      text: tr('我已阅读并同意 ', 'I have read and agree to '),
      documents: [
        { after: tr('\n与 ', '\nand the '), name: tr('用户协议', 'Terms of Use'), url: legalPage('terms') },
        { after: tr(' 与 ', ' and '), name: tr('隐私政策', 'Privacy Policy'), url: legalPage('privacy') },
      ],
      titleMarks: false,
      textSize: 12,
      lineSpacing: 3,
      hintsWhenUnticked: true,
    },
    documentViewer: { carrierTitle: tr('运营商服务条款', 'Carrier Terms of Service'), titleSize: 17, bold: true },
    agreementPrompt: agreementPrompt(layout, tr),
    views,
  };
  return { page, actions };
}

/** What the kit asks when its button is pressed without the tick. */
function agreementPrompt(layout: LoginLayout, tr: (chinese: string, english: string) => string): object {
  const [title, button, cancel] = [
    tr('用户协议及隐私政策', 'Terms of Use and Privacy Policy'),
    tr('同意并登录', 'Agree & sign in'),
    tr('取消', 'Cancel'),
  ];
  const common = { title, titleSize: 17, contentSize: 15, contentAlign: 'left' };
  if (!layout.ios) {
    const place = { width: 245, height: 48, left: 18, top: 12, bottom: 20 };
    // 24 is left free on both sides, up to a width of 360: a screen of 390 gives 342, and one of
    // 500 gives 360.
    const width = clamp(layout.width - 48, 0, 360);
    return { ...common, width, contentInset: 24, button: { text: button, image: primaryImages.normal, ...place } };
  }
  // Handed over uncalled, because the terms it names are not known at this point.
  const sentence = (terms: string) =>
    tr(
      `我已阅读并同意 ${terms}\n与 用户协议 与 隐私政策`,
      `I have read and agree to ${terms}\nand the Terms of Use and Privacy Policy`,
    );
  const { frames, cancelFrame } = iosAgreementAlert(layout, { title, sentence, button, cancel });
  // The cancel view's id carries no page number and is not in the map of actions, so a click on it
  // is not reported as a choice of the reader's.
  return {
    ...common,
    cornerRadius: 12,
    frames,
    button: { text: button, textSize: 17, images: primaryImages },
    cancelView: {
      id: 'vuna-agreement-cancel',
      frame: cancelFrame,
      text: cancel,
      textSize: 17,
      align: 'center',
      cornerRadius: 8,
      clickable: true,
    },
  };
}

/**
 * Rounds the four values separately, since a layout may hold fractions: a logo at 121.68 is sent
 * as 122.
 */
function whole({ left, top, width, height }: Frame) {
  return { x: Math.round(left), y: Math.round(top), width: Math.round(width), height: Math.round(height) };
}
