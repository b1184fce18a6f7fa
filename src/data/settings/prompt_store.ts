import { ChangeNotifier } from '../../common/change_notifier.ts';
import { asObject, decodeJson } from '../../common/json_values.ts';
import type { Preferences } from '../../platform/storage/preferences.ts';

const key = 'vuna.prompts.v1';

const names = [
  'shelfDeclined',
  'ratingPrompted',
  'finishedPrompted',
  'dictPromptDismissed',
  'noticeDismissed',
] as const;
type PromptName = (typeof names)[number];
/** As it is stored. This one asks to install the app, and was for iPhones alone once. */
type Notice = 'homeScreen';

/** Remembers which questions a reader has answered or waved away, so that none is asked twice. */
export class PromptStore extends ChangeNotifier {
  private readonly _sets: Record<PromptName, Set<string>> = {
    shelfDeclined: new Set(),
    ratingPrompted: new Set(),
    finishedPrompted: new Set(),
    dictPromptDismissed: new Set(),
    noticeDismissed: new Set(),
  };
  private _loaded = false;

  constructor(private readonly _preferences: Preferences) {
    super();
  }

  /** Books whose reader was asked for a rating. */
  get ratingPrompted(): ReadonlySet<string> {
    return this._sets.ratingPrompted;
  }

  /** Reads what is stored; later calls do nothing. */
  async load(): Promise<void> {
    if (this._loaded) return;
    this._loaded = true;
    const stored = asObject(decodeJson(this._preferences.getString(key))) ?? {};
    for (const name of names) {
      const ids = stored[name];
      if (Array.isArray(ids)) for (const id of ids) if (typeof id === 'string') this._sets[name].add(id);
    }
    this.notifyListeners();
  }

  isDictPromptDismissed(language: string): boolean {
    return this._sets.dictPromptDismissed.has(language);
  }

  dismissDictPrompt(language: string): Promise<void> {
    return this._change('dictPromptDismissed', language, true);
  }

  isNoticeDismissed(notice: Notice): boolean {
    return this._sets.noticeDismissed.has(notice);
  }

  dismissNotice(notice: Notice): Promise<void> {
    return this._change('noticeDismissed', notice, true);
  }

  markRatingPrompted(bookKey: string): Promise<void> {
    return this._change('ratingPrompted', bookKey, true);
  }

  markFinishedPrompted(bookKey: string): Promise<void> {
    return this._change('finishedPrompted', bookKey, true);
  }

  /** Lets the question at the end of a book be asked again. */
  clearFinishedPrompted(bookKey: string): Promise<void> {
    return this._change('finishedPrompted', bookKey, false);
  }

  private async _change(name: PromptName, id: string, member: boolean): Promise<void> {
    await this.load();
    const ids = this._sets[name];
    if (id === '' || ids.has(id) === member) return;
    if (member) ids.add(id);
    else ids.delete(id);
    this.notifyListeners();
    const record = Object.fromEntries(names.map((each) => [each, [...this._sets[each]]]));
    await this._preferences.set(key, JSON.stringify(record));
  }
}
