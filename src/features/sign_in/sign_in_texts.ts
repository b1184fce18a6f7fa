/*
 * Words failures, notices and unavailable sign-in methods as pairs of Chinese and English text.
 * failureMessage does the work for a failed action, with texts that the action supplies;
 * noticeMessage words two notices itself and passes the others on to it. unavailableMessage goes
 * by the reason a capability gives.
 */
import { englishApiErrorMessage } from '../../app/api_error_message.ts';
import type { ActionFailure } from '../../data/sign_in/account_action.ts';
import type { AuthProviderCapability } from '../../data/sign_in/auth_capabilities.ts';
import type { LoginNotice } from '../../data/sign_in/login_coordinator.ts';

/** Both texts are kept: the language can change while a message shows. */
export type Message = readonly [chinese: string, english: string];

/** How one action words its failures. */
export interface FailureTexts {
  /** For a refusal that has no English text of its own. */
  readonly fallback: string;
  /**
   * For the failure 'unreachable', which brings no text of its own.
   */
  readonly unreachable: Message;
}

export const invalidPhone: Message = ['请输入有效的中国大陆手机号', 'Enter a valid Mainland China phone number'];
export const statusUnknown: Message = ['无法确认账号状态，请重试', 'Could not verify your account. Try again.'];

export function failureMessage(failure: ActionFailure, { fallback, unreachable }: FailureTexts): Message {
  // The Chinese is the refusal's own message, as it came; the English is looked up, with fallback
  // where there is none.
  return failure === 'unreachable' ? unreachable : [failure.message, englishApiErrorMessage(failure, fallback)];
}

export function noticeMessage(notice: LoginNotice): Message {
  if (notice === 'pageClosed') {
    return [
      '登录页面已关闭，请重新打开以确认账号状态',
      'The sign-in page closed. Reopen it to check your account status.',
    ];
  }
  if (notice === 'agreementsDeclined') {
    return [
      '请确认现行协议后重试原登录请求',
      'Review the current agreements, then retry the original sign-in request.',
    ];
  }
  // What is left is a failure by its type: 'unreachable' or a refusal with a message.
  return failureMessage(notice, {
    fallback: 'Could not finish signing in. Try again.',
    unreachable: ['网络或存储不可用，请稍后重试', 'Network or storage is unavailable. Try again.'],
  });
}

export function unavailableMessage(capability: AuthProviderCapability | undefined): Message {
  switch (capability?.reason) {
    case 'maintenance':
      return ['认证服务维护中，请使用其他登录方式', 'Authentication is under maintenance. Use another sign-in method.'];
    case 'unsupported_platform':
      return ['当前设备不支持此登录方式', 'This sign-in method is unsupported on this device'];
    // Also taken where there is no capability at all, as after a first load that failed.
    default:
      return [
        '此登录方式暂未开通，请使用手机号密码登录',
        'This sign-in method is unavailable. Sign in with a phone number and password.',
      ];
  }
}
