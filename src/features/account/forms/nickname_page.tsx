/*
 * Lets the user edit the display name and save it. NicknameState owns the text, the error and the
 * busy flag, while the page draws them and passes edits and saves back. The keyboard's done key
 * and the button both lead to the same save, which ignores a second call while one is running.
 */
import { AppScope } from '../../../app/app_scope.ts';
import type { MeProfile } from '../../../data/session/user_profile.ts';
import { FilledButton } from '../../../ui/controls/buttons.tsx';
import { AccountFormCard, AccountFormHint, AccountInput } from '../../../ui/forms/account_form.tsx';
import { useOwned } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { AccountFrame } from '../account_frame.tsx';
import { longestNickname, nicknameLength, NicknameState } from './nickname_state.ts';

export function NicknamePage({ me }: { readonly me: MeProfile }) {
  const context = useViewContext();
  const { tr } = context;
  const state = useOwned(() => new NicknameState(context, AppScope.of(context).session, me));
  // The counter measures the name as validation does, without outer spaces: "  Lin " shows 3/24.
  // The field itself keeps the spaces as typed, and is read-only while saving so the text cannot
  // drift from what is being sent.
  const { name, error, busy } = state;
  return (
    <AccountFrame title={tr('修改昵称', 'Edit display name')} busy={busy} testId="nickname-page">
      <AccountFormCard>
        <AccountInput
          label={tr('昵称', 'Display name')}
          hint={tr('请输入昵称', 'Enter a display name')}
          counter={`${nicknameLength(name)}/${longestNickname}`}
          value={name}
          onChange={(text) => state.edit(text)}
          readOnly={busy}
          autoComplete="nickname"
          enterKeyHint="done"
          onSubmit={() => state.save()}
          testId="nickname-field"
        />
      </AccountFormCard>
      <AccountFormHint text={tr('1～24个字符，用于展示，不影响账号密码登录。', 'Use 1–24 characters.')} />
      {error && <AccountFormHint error text={error} testId="nickname-error" />}
      <FilledButton
        label={busy ? tr('正在保存…', 'Saving…') : tr('保存', 'Save')}
        busy={busy}
        onTap={() => state.save()}
        testId="nickname-save"
      />
    </AccountFrame>
  );
}
