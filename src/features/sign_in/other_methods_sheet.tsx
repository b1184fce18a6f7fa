/*
 * Offers the SMS and password forms in a panel sheet and returns the one tapped, or `undefined` if
 * the sheet closes without a choice. Two things are awaited in turn: the choice, then the end of
 * the sheet's own movement.
 */
import { Icon, type IconName } from '../../ui/controls/icons.tsx';
import { showVunaPanelSheet } from '../../ui/layers/panel_sheet.tsx';
import type { ViewContext } from '../../ui/view_context.ts';
import styles from './other_methods_sheet.module.css';

type FormMethod = 'sms' | 'password';

/** Gives the chosen form once the sheet has left the screen, so that two things don't slide at once. */
export async function chooseOtherMethod(context: ViewContext): Promise<FormMethod | undefined> {
  const title = context.tr('其他登录方式', 'Other sign-in methods');
  // The context given here is the sheet's, so `route.close(method)` closes the sheet and not the
  // page beneath it.
  const build = ({ tr, route }: ViewContext) => {
    const item = (method: FormMethod, icon: IconName, label: string) => (
      <button
        type="button"
        className={styles.item}
        data-testid={`other-method-${method}`}
        onClick={() => route.close(method)}
      >
        <span className={styles.circle} data-testid={`other-method-${method}-icon`}>
          <Icon name={icon} size={25} />
        </span>
        {label}
      </button>
    );
    return (
      <div className={styles.content} data-testid="other-methods-sheet-content">
        <h2 data-testid="other-methods-title">{title}</h2>
        <div className={styles.items}>
          {item('sms', 'phone', tr('手机验证码登录', 'Sign in with an SMS code'))}
          {item('password', 'lock', tr('手机号密码登录', 'Sign in with phone number and password'))}
        </div>
      </div>
    );
  };
  let onGone = () => {};
  // A promise runs its executor at once, so `onGone` is already the resolver when the options
  // below read it. If the sheet were opened before this line, it would get the empty function and
  // `gone` would never resolve.
  const gone = new Promise<void>((resolve) => (onGone = resolve));
  const method = await showVunaPanelSheet<FormMethod>(context, build, {
    key: 'other-methods-sheet',
    label: title,
    handle: true,
    onGone,
  });
  // The choice may be known while the sheet is still moving, hence the second wait.
  await gone;
  return method;
}
