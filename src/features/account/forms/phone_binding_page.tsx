/*
 * Draws the form that links a phone number, or replaces the one already linked. Which of the two
 * it is depends on state.current: when present, an extra field for a code to the old number comes
 * first and the wording changes. PhoneBindingState holds the texts, the countdowns and the
 * verification steps, and the page only wires them to fields. Both code fields go through one
 * helper, so that autofill is offered to just one of them.
 */
import type { LanguageContext } from '../../../common/app_language.ts';
import { formatClock, formatDate } from '../../../common/format/format_date.ts';
import { AccountFormHint } from '../../../ui/forms/account_form.tsx';
import { phoneInput } from '../../../ui/forms/input_kinds.ts';
import { useOwned } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { AccountFrame } from '../account_frame.tsx';
import { PhoneBindingState } from './phone_binding_state.ts';
import { CodeField, currentPhoneLabel, SaveSection, SecurityField } from './security_fields.tsx';
import type { SecurityFormInputs } from './security_form_state.ts';

/** Its route closes with true once the number is linked. */
export function PhoneBindingPage(inputs: SecurityFormInputs) {
  const context = useViewContext();
  const { tr } = context;
  const state = useOwned(() => new PhoneBindingState(context, inputs));
  // The number linked when the form was opened, or undefined when there is none yet.
  const { current } = state;
  // Only the field whose code was asked for last may take the SMS autofill. With "one-time-code"
  // on both, a code sent to the old number could be filled in for the new one.
  const code = (name: 'currentCode' | 'newCode') => ({
    ...state.field(name),
    autoComplete: name === state.awaitedCode ? 'one-time-code' : 'off',
  });
  const title = current ? tr('更换手机号', 'Change phone number') : tr('绑定手机号', 'Link phone number');
  return (
    <AccountFrame title={title} busy={state.busy} testId="phone-binding-page">
      {current && (
        <CodeField
          {...code('currentCode')}
          label={currentPhoneLabel(context, current)}
          placeholder={tr('当前手机号收到的验证码', 'Code sent to your current phone number')}
          seconds={state.remaining('current')}
          onSend={() => state.sendOld()}
          testId="security-current-code"
          sendTestId="security-send-current"
        />
      )}
      <SecurityField
        {...phoneInput}
        {...state.field('newPhone')}
        label={current ? tr('新手机号', 'New phone number') : tr('手机号', 'Phone number')}
        placeholder={
          current ? tr('请输入新手机号', 'Enter your new phone number') : tr('请输入手机号', 'Enter your phone number')
        }
        testId="security-new-phone"
      />
      <CodeField
        {...code('newCode')}
        label={current ? tr('新手机号验证码', 'Code for the new number') : tr('短信验证码', 'SMS verification code')}
        placeholder={
          current
            ? tr('新手机号收到的验证码', 'Code sent to your new phone number')
            : tr('请输入短信验证码', 'Enter the SMS verification code')
        }
        seconds={state.remaining(state.newSlot)}
        onSend={state.hasNewPhone ? () => state.sendNew() : undefined}
        testId="security-new-code"
        sendTestId="security-send-new"
      />
      <AccountFormHint text={hintOf(context, state)} testId="security-phone-hint" />
      <SaveSection form={state} onSave={() => state.save()} testId="security-phone-save" />
    </AccountFrame>
  );
}

/**
 * A running waiting period outranks the other hints, because the form is locked then and the user
 * needs to know until when.
 */
function hintOf({ tr }: LanguageContext, { coolingUntil: time, current }: PhoneBindingState): string {
  if (time) {
    // getMonth counts from 0, so a date in March gives 2 and needs the added 1 to read 3月.
    const chineseDay = `${time.getFullYear()}年${time.getMonth() + 1}月${time.getDate()}日`;
    return tr(
      `手机号30天内只能成功更换一次，可于${chineseDay} ${formatClock(time)}再次更换。`,
      `You can change your phone number once every 30 days. You can change it again on ${formatDate(time)} ${formatClock(time)}.`,
    );
  }
  // Changing and linking need different warnings: a change moves the sign-in to the new number and
  // starts the 30-day limit.
  return current
    ? tr(
        '更换后请用新手机号登录；手机号30天内最多成功更换一次。',
        'Use your new phone number to sign in. You can change it once every 30 days.',
      )
    : tr(
        '绑定后可用该手机号登录，请确保是你本人常用号码。',
        'Link a number you use regularly so you can sign in with it.',
      );
}
