/*
 * Opens the modal dialogs that sign-in needs an answer from, and hands that answer back as a
 * promise. Two of them build their own body, in which a button closes the dialog's route with a
 * value; that value settles the promise. The account switch only supplies texts and leaves the
 * buttons to confirmWithDialog. Nothing is signed in, ticked or switched here: the caller acts on
 * the answer.
 */
import type { AuthIntent } from '../../data/sign_in/auth_provider.ts';
import { FilledButton, SecondaryActionButton, VunaGradientButton } from '../../ui/controls/buttons.tsx';
import { confirmWithDialog, DialogFrame, showVunaDialog } from '../../ui/layers/vuna_dialog.tsx';
import { LegalLink } from '../../ui/pages/legal_link.tsx';
import type { ViewContext } from '../../ui/view_context.ts';
import styles from './sign_in_dialogs.module.css';

/** For whoever signs in without having ticked the agreement. */
export function askForAgreement(context: ViewContext, onOpen: (address: URL) => void): Promise<boolean | undefined> {
  // tr and route come from the context that the dialog hands to build, not from the outer one. The
  // outer route is the sign-in page's, so closing that one would end the page instead of answering
  // the question.
  const build = ({ tr, route }: ViewContext) => (
    <DialogFrame
      title={tr('请阅读并同意', 'Read and accept')}
      actions={
        <>
          <SecondaryActionButton
            label={tr('暂不同意', 'Decline')}
            onTap={() => route.close(false)}
            testId="login-agreement-cancel"
          />
          <FilledButton
            label={tr('同意并继续', 'Agree and continue')}
            onTap={() => route.close(true)}
            testId="login-agreement-confirm"
          />
        </>
      }
    >
      <p className={styles.agreement} data-testid="login-agreement-body">
        {tr('登录前请阅读并同意', 'Read and accept before signing in ')}
        <LegalLink to="terms" label={tr('用户协议', 'User Agreement')} onOpen={onOpen} />
        {tr('与', ' and ')}
        <LegalLink to="privacy" label={tr('隐私政策', 'Privacy Policy')} onOpen={onOpen} />
      </p>
    </DialogFrame>
  );
  // The result can also be undefined, when no button gave a value. SignInState takes that for a
  // refusal, just like false.
  return showVunaDialog<boolean>(context, build, { key: 'login-agreement-dialog' });
}

export function confirmAccountSwitch(context: ViewContext, hint: string, isGuest: boolean): Promise<boolean> {
  const { tr } = context;
  // These texts are fixed when the dialog opens. isGuest changes the wording alone: true gives
  // "from guest mode", false "from your current account".
  return confirmWithDialog(context, {
    key: 'account-switch-dialog',
    title: tr('切换到此账号？', 'Switch to this account?'),
    text: tr(
      `将登录到 ${hint} 对应的账号。${isGuest ? '当前游客' : '当前账号'}的阅读与学习数据不会合并到此账号，并保留在原账号。`,
      `You will sign in to the account for ${hint}. Reading and learning data ${isGuest ? 'from guest mode' : 'from your current account'} will stay with the original account.`,
    ),
    confirmLabel: tr('确认切换', 'Confirm switch'),
    confirmKey: 'account-switch-confirm',
    cancelKey: 'account-switch-cancel',
  });
}

/** Tells a guest who has records what becomes of them. */
export function showGuestLearningLoginDialog(context: ViewContext): Promise<AuthIntent | undefined> {
  // Each choice closes with an AuthIntent: 'saveLearning' to sign up and keep the records,
  // 'profile' to sign in to an account that exists already.
  const build = ({ tr, route }: ViewContext) => (
    <div className={styles.guest}>
      <DialogFrame title={tr('提示', 'Notice')}>
        <p>
          {tr(
            '当前已有阅读数据记录，登录已有账号不会合并游客数据',
            'You have guest reading records. They will stay separate if you sign in to an existing account.',
          )}
        </p>
        <div className={styles.choices}>
          <VunaGradientButton
            label={tr('保留记录并注册', 'Keep records and sign up')}
            height={44}
            onTap={() => route.close('saveLearning')}
            testId="guest-login-prompt-bind"
          />
          <SecondaryActionButton
            label={tr('登录已有账号', 'Sign in to an existing account')}
            onTap={() => route.close('profile')}
            testId="guest-login-prompt-login"
          />
        </div>
      </DialogFrame>
    </div>
  );
  return showVunaDialog<AuthIntent>(context, build, { key: 'guest-learning-login-dialog', maxWidth: 328 });
}
