import { ChangeNotifier } from '../../../common/change_notifier.ts';
import type { ReaderEngine } from '../../../engine/reader/reader_engine.ts';
import type { SearchResult } from '../../../engine/worker/book_jobs.ts';

/** Hits that follow each other in chapters of one name. */
export interface SearchGroup {
  readonly label: string;
  readonly results: readonly SearchResult[];
}

/** The newest search in the open book and what it has found so far; deaf to all older ones. */
export class BookSearchController extends ChangeNotifier {
  generation = 0;
  query = '';
  results: readonly SearchResult[] = [];
  /** Sections searched, and sections to search. */
  done = 0;
  total = 0;
  finished = false;
  /** It ended at the limit of hits. */
  limited = false;

  constructor(private readonly _engine: Pick<ReaderEngine, 'search' | 'cancelSearch'>) {
    super();
  }

  get searching(): boolean {
    return this.query !== '' && !this.finished;
  }

  get grouped(): readonly SearchGroup[] {
    const groups: { label: string; results: SearchResult[] }[] = [];
    for (const result of this.results) {
      const last = groups.at(-1);
      if (last?.label === result.label) last.results.push(result);
      else groups.push({ label: result.label, results: [result] });
    }
    return groups;
  }

  search(query: string): void {
    if (this.disposed) return;
    this._engine.cancelSearch();
    this.generation++;
    this.query = query.trim();
    this.results = [];
    this.done = this.total = 0;
    this.finished = this.limited = false;
    this.notifyListeners();
    if (this.query !== '') this._engine.search(this.query, this.generation);
  }

  clear(): void {
    this.search('');
  }

  handleEngineResult(generation: number, results: readonly SearchResult[]): void {
    if (generation !== this.generation) return;
    this.results = [...this.results, ...results];
    this.notifyListeners();
  }

  handleEngineProgress(generation: number, done: number, total: number): void {
    if (generation !== this.generation) return;
    this.done = done;
    this.total = total;
    this.notifyListeners();
  }

  handleEngineDone(generation: number, limited: boolean): void {
    if (generation !== this.generation) return;
    this.finished = true;
    this.limited = limited;
    this.notifyListeners();
  }
}
