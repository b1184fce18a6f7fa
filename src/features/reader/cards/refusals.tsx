import { useEffect, useRef } from 'react';
import { CoreScope } from '../../../app/core_scope.ts';
import { openLogin, openLoginDevices, TranslationAppealsPage } from '../../../app/routes.tsx';
import type { LanguageContext } from '../../../common/app_language.ts';
import { serviceCode } from '../../../data/api/service_code.ts';
import { isOnlineGuardError } from '../../../data/translate/translate_events.ts';
import type { TranslationPause } from '../../../data/translate/translation_pause.ts';
import { FilledButton, SecondaryActionButton } from '../../../ui/controls/buttons.tsx';
import { DialogFrame, showVunaDialog } from '../../../ui/layers/vuna_dialog.tsx';
import { showVunaToast, type ToastOptions } from '../../../ui/layers/vuna_toast.tsx';
import { type AppNavigator, useViewContext, type ViewContext } from '../../../ui/view_context.ts';
import type { AiFailed, AiState } from './streamed_text.ts';

/** The refusals that are being explained: several texts can fail at once, and one dialog says it for all. */
const openRefusals = new WeakMap<AppNavigator, Map<number, Promise<void>>>();

function onlineGuardMessage(context: LanguageContext, code: number): string {
  const { tr } = context;
  switch (code) {
    case serviceCode.translatedOnTooManyDevices:
      return tr(
        '同时使用在线翻译的设备已达上限，请稍后再试',
        'The online translation device limit has been reached. Try again later.',
      );
    case serviceCode.tooManyRequests:
      return rateLimitMessage(context);
    case serviceCode.deviceUnconfirmed:
      return tr('请重新验证当前账号，以确认本设备', 'Verify your current account to confirm this device.');
    case serviceCode.appOutdated:
      return tr('请更新 Vuna 后使用在线翻译', 'Update Vuna to use online translation.');
    default:
      return tr('在线翻译暂不可用，请稍后再试', 'Online translation is temporarily unavailable. Try again later.');
  }
}

function rateLimitMessage({ tr }: LanguageContext): string {
  return tr('请求过于频繁，请稍后再试', 'Too many requests. Try again later.');
}

/** What stands in the place of the text. Nothing for a pause: its dialog says it. */
export function failureText(context: LanguageContext, { code, network }: AiFailed, otherwise: string): string {
  if (code !== undefined && isOnlineGuardError(code)) return onlineGuardMessage(context, code);
  if (code === serviceCode.translatedTooFast) return rateLimitMessage(context);
  if (code === serviceCode.translationPaused) return '';
  return network ? context.tr('网络不可用，请稍后重试', 'Network unavailable. Try again later.') : otherwise;
}

/** A refusal gets its dialog, a lost connection nothing, anything else the toast. */
export function reportFailure(context: ViewContext, failure: AiFailed, toast: string, options?: ToastOptions): void {
  const { code, pause, network } = failure;
  if (code !== undefined && isOnlineGuardError(code)) void showOnlineGuardDialog(context, code);
  else if (code === serviceCode.translationPaused) void showTranslationPausedDialog(context, pause);
  else if (code === serviceCode.translatedTooFast) void showRateLimitedDialog(context);
  else if (!network) showVunaToast(context, toast, options);
}

/** Reports each failure once, after it was drawn. */
export function useFailureReport(state: AiState<unknown>, toast: string, options?: ToastOptions): void {
  const context = useViewContext();
  const reported = useRef<AiFailed>(undefined);
  useEffect(() => {
    if (state.kind !== 'failed' || state === reported.current || context.route.closing) return;
    reported.current = state;
    reportFailure(context, state, toast, options);
  });
}

function showRateLimitedDialog(context: ViewContext): Promise<void> {
  const build = (dialog: ViewContext) => (
    <DialogFrame
      title={rateLimitMessage(dialog)}
      actions={
        <SecondaryActionButton
          label={dialog.tr('知道了', 'Got it')}
          testId="rate-limit-ok"
          onTap={() => dialog.route.close()}
        />
      }
    />
  );
  return explainOnce(context, serviceCode.translatedTooFast, () =>
    showVunaDialog(context, build, { key: 'rate-limit-dialog' }),
  );
}

function showTranslationPausedDialog(context: ViewContext, pause: TranslationPause | undefined): Promise<void> {
  const { session } = CoreScope.of(context);
  const { scope } = session;
  const build = () => <TranslationPausedDialog pause={pause} />;
  return explainOnce(context, serviceCode.translationPaused, async () => {
    const appeals = await showVunaDialog<boolean>(context, build, { key: 'translation-paused-dialog' });
    if (!appeals || !scope.isCurrent(session)) return;
    await context.navigator.push('/appeals', () => <TranslationAppealsPage restrictionId={pause?.restriction.id} />);
  });
}

function TranslationPausedDialog({ pause }: { readonly pause: TranslationPause | undefined }) {
  const context = useViewContext();
  const { tr, route } = context;
  const { session } = CoreScope.of(context);

  // The pause is one account's and says nothing of the next.
  useEffect(() => {
    const { scope } = session;
    const leave = () => scope.isCurrent(session) || route.close();
    session.addListener(leave);
    return () => session.removeListener(leave);
  }, [session, route]);

  return (
    <DialogFrame
      title={tr('翻译服务暂停', 'Translation paused')}
      actions={
        <>
          <SecondaryActionButton
            label={tr('取消', 'Cancel')}
            testId="translation-paused-cancel"
            onTap={() => route.close()}
          />
          {pause?.appealAllowed && !pause.expired && (
            <FilledButton
              label={tr('申诉', 'Appeal')}
              testId="translation-paused-appeal"
              onTap={() => route.close(true)}
            />
          )}
        </>
      }
    >
      {pause?.localizedMessage(context.isEnglish) ??
        tr('翻译用量异常，暂停翻译服务', 'Translation was paused due to unusual usage.')}
    </DialogFrame>
  );
}

function showOnlineGuardDialog(context: ViewContext, code: number): Promise<void> {
  const { session } = CoreScope.of(context);
  const { scope } = session;
  const remedy = session.status === 'authed' ? remedyOf(context, code) : undefined;
  const build = (dialog: ViewContext) => (
    <DialogFrame
      title={onlineGuardMessage(dialog, code)}
      actions={
        <>
          <SecondaryActionButton label={dialog.tr('知道了', 'Got it')} onTap={() => dialog.route.close(false)} />
          {remedy && (
            <FilledButton label={remedy.label} testId="online-guard-action" onTap={() => dialog.route.close(true)} />
          )}
        </>
      }
    />
  );
  return explainOnce(context, code, async () => {
    const isChosen = await showVunaDialog<boolean>(context, build, { key: 'online-guard-dialog' });
    if (isChosen && context.mounted && scope.isCurrent(session)) await remedy?.open();
  });
}

/** The page on which an account can do something about a refusal. */
function remedyOf(
  context: ViewContext,
  code: number,
): { readonly label: string; open(): Promise<unknown> } | undefined {
  if (code === serviceCode.translatedOnTooManyDevices)
    return { label: context.tr('查看设备', 'View devices'), open: () => openLoginDevices(context) };
  if (code !== serviceCode.deviceUnconfirmed) return undefined;
  return {
    label: context.tr('重新验证', 'Verify again'),
    open: () => openLogin(context, { requireCurrentAccount: true }),
  };
}

function explainOnce({ navigator }: ViewContext, code: number, explain: () => Promise<void>): Promise<void> {
  const open = openRefusals.get(navigator) ?? new Map<number, Promise<void>>();
  openRefusals.set(navigator, open);
  const explained = open.get(code) ?? explain().finally(() => open.delete(code));
  open.set(code, explained);
  return explained;
}
