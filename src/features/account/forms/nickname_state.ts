/*
 * Validates a display name and saves it for the account whose profile was passed in. Edits go
 * straight into the state unchecked; save validates, then confirms that the session still belongs
 * to that profile, and only then sends the name. The length rule is shared with the page's
 * counter, so what the user sees counted is what is judged.
 */
import { ChangeNotifier } from '../../../common/change_notifier.ts';
import { SessionChangedException } from '../../../data/api/api_exception.ts';
import { updateNickname } from '../../../data/session/account_calls.ts';
import type { SessionManager } from '../../../data/session/session_manager.ts';
import type { MeProfile } from '../../../data/session/user_profile.ts';
import { failureOf } from '../../../data/sign_in/account_action.ts';
import type { ViewContext } from '../../../ui/view_context.ts';
import { failureText } from '../account_failures.ts';

export const longestNickname = 24;

/** Controls, line breaks, and the marks that turn the direction of the text around the name. */
const forbidden = /[\p{Cc}\u2028-\u202E\u2066-\u2069]/u;

/**
 * Spreading counts code points, so one emoji such as 📚 is 1 where length would say 2. An emoji
 * joined from several code points still counts as several.
 */
export const nicknameLength = (name: string) => [...name.trim()].length;

/** What is wrong with a display name, if anything. */
export function validateNickname(name: string, english: boolean): string | undefined {
  const length = nicknameLength(name);
  // Length goes first, so a name of nothing but spaces or line breaks is called too short, not
  // badly formed. The character test below also sees the trimmed text: a newline at the end
  // passes, one in the middle does not.
  if (length === 0 || length > longestNickname) return english ? 'Use 1–24 characters' : '昵称需为1～24个字符';
  if (!forbidden.test(name.trim())) return undefined;
  return english ? 'Display names cannot contain line breaks or control characters' : '昵称不能包含换行或控制字符';
}

/** The display name while it is edited. Its page closes with true once it is saved. */
export class NicknameState extends ChangeNotifier {
  private _name: string;
  private _error: string | undefined;
  private _busy = false;

  constructor(
    private readonly _context: ViewContext,
    private readonly _session: SessionManager,
    private readonly _me: MeProfile,
  ) {
    super();
    this._name = _me.nickname ?? '';
  }

  get name(): string {
    return this._name;
  }

  get error(): string | undefined {
    return this._error;
  }

  get busy(): boolean {
    return this._busy;
  }

  /**
   * Leaves an earlier error in place; it goes when the next save validates again.
   */
  edit(name: string): void {
    this._name = name;
    this.notifyListeners();
  }

  async save(): Promise<void> {
    if (this._busy) return;
    const { _context: context, _session: session } = this;
    this._error = validateNickname(this._name, context.isEnglish);
    // Busy follows from validation: a faulty name leaves it false, and the single notification
    // below then shows the error without the form ever appearing to save.
    this._busy = this._error === undefined;
    this.notifyListeners();
    if (!this._busy) return;
    try {
      // Thrown inside the try so that it reaches the user by the same path as a failed request,
      // before anything is sent.
      if (session.scope.userId !== this._me.id) throw new SessionChangedException();
      await updateNickname(session, this._name);
      context.route.close(true);
    } catch (error) {
      const unreachable = context.tr('暂时无法保存，请稍后重试', 'Could not save. Try again later.');
      this._error = failureText(context, failureOf(error), 'Could not save your nickname. Try again.', unreachable);
    }
    this._busy = false;
    this.notifyListeners();
  }
}
