/*
 * Collects picked languages and levels in copies of its own and writes them to the profile in one
 * save. toggle and choose change the copies and notify listeners; submit or skip then ends the
 * round. With _levelOnly the language list is left out of the save, so the profile keeps it.
 */
import { ChangeNotifier } from '../../../common/change_notifier.ts';
import type { LearningProfile } from '../../../data/learning_profile.ts';

/** The answers to the first questions; the profile learns them only when they are submitted. */
export class OnboardingChoices extends ChangeNotifier {
  private _selected: readonly string[];
  private readonly _levels: Map<string, number>;

  constructor(
    private readonly _profile: LearningProfile,
    private readonly _levelOnly: boolean,
  ) {
    super();
    // A profile without languages starts with English picked, so the selection is never empty and
    // submit has a first entry to fall back on.
    const learned = _profile.languages.length > 0 ? _profile.languages : ['en'];
    this._selected = _levelOnly ? [_profile.current] : learned;
    this._levels = new Map(_profile.levels);
  }

  isSelected(code: string): boolean {
    return this._selected.includes(code);
  }

  /** None stands for "not sure". */
  levelOf(code: string): number | undefined {
    return this._levels.get(code);
  }

  /** The last language stays. */
  toggle(code: string): void {
    if (!this.isSelected(code)) this._selected = [...this._selected, code];
    else if (this._selected.length > 1) this._selected = this._selected.filter((other) => other !== code);
    this.notifyListeners();
  }

  choose(code: string, level: number | undefined): void {
    if (level === undefined) this._levels.delete(code);
    else this._levels.set(code, level);
    this.notifyListeners();
  }

  submit(): Promise<void> {
    const { currentLang } = this._profile;
    // The current language stays current while it is picked. With fr current and en, es left, en
    // takes over.
    const current = this._selected.find((code) => code === currentLang) ?? this._selected[0];
    if (this._levelOnly) return this._profile.save(current, { levels: this._levels, skipped: false });
    // Levels survive a toggle, so a language picked again has its old one back; those still
    // unpicked are dropped here.
    const levels = new Map([...this._levels].filter(([code]) => this.isSelected(code)));
    return this._profile.save(current, { languages: this._selected, levels, skipped: false });
  }

  skip(): Promise<void> {
    return this._profile.save('en', { languages: ['en'], levels: new Map(), skipped: true });
  }
}
