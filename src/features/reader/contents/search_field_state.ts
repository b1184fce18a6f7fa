import { ChangeNotifier } from '../../../common/change_notifier.ts';
import type { BookSearchController } from './book_search_controller.ts';

const typingPause = 350;

/** What stands in the search field. It is searched for once the typing rests; the search ends with the field. */
export class SearchFieldState extends ChangeNotifier {
  text = '';
  private _timer: ReturnType<typeof setTimeout> | undefined;

  constructor(private readonly _search: BookSearchController) {
    super();
  }

  type(text: string): void {
    this.text = text;
    clearTimeout(this._timer);
    this._timer = setTimeout(() => this._search.search(text), typingPause);
    this.notifyListeners();
  }

  override dispose(): void {
    clearTimeout(this._timer);
    this._search.clear();
    super.dispose();
  }
}
