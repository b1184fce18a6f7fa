import { ChangeNotifier } from '../../common/change_notifier.ts';
import type { ReadingGuideBrowseQuery } from '../../data/reading_guide/guide_query.ts';
import { GuideList, type GuideListOptions } from './guide_list.ts';

/** What the guide's home and its lists have in common: one list, in the language chosen for it. */
export abstract class GuideScreenState extends ChangeNotifier {
  readonly list: GuideList;

  constructor(options: Omit<GuideListOptions, 'query' | 'onChange'>) {
    super();
    this.list = new GuideList({ ...options, query: () => this._pageQuery(), onChange: () => this.notifyListeners() });
  }

  /** "" for all. */
  abstract get effectiveLanguage(): string;

  /** The languages to choose from; none where there is no choice. */
  get languageChoices(): readonly string[] {
    const languages = this.list.publication?.languages ?? [];
    return languages.length >= 2 ? languages : [];
  }

  override dispose(): void {
    this.list.dispose();
    super.dispose();
  }

  protected abstract _pageQuery(): ReadingGuideBrowseQuery;
}
