import { BookWorkerException } from '../../book/book_errors.ts';
import type { SectionModel } from '../../book/section_model.ts';
import type { Cfi } from '../../cfi/cfi.ts';
import { CfiMapper } from '../../cfi/cfi_mapper.ts';
import { blockOfPlace, placeOfPoint, type ReadingPlace } from '../../cfi/reading_place.ts';
import type { RDocument } from '../../dom/node_tree.ts';
import type { LayoutGoal } from '../../layout/layout_engine.ts';
import type { LayoutPriority } from '../../layout/layout_scheduler.ts';
import type { LayoutSpec } from '../../layout/layout_spec.ts';
import type { Anchor } from '../../layout/page_layout.ts';
import type { SectionLayout } from '../../layout/section_layout.ts';
import type { EngineContext } from '../context/engine_context.ts';
import type { OpenBook } from '../context/open_book.ts';
import { pageOfPlace } from './layout_place.ts';

export interface LaidOutSection {
  readonly model: SectionModel;
  readonly layout: SectionLayout;
}

/** Loads and lays out sections, keeps those around the reader, and knows which ones can't be read. */
export class Sections {
  private readonly _models = new Map<number, SectionModel>();
  private readonly _requests = new Map<number, Promise<SectionModel>>();
  private readonly _mappers = new WeakMap<RDocument, CfiMapper>();
  private readonly _unreadable = new Set<number>();
  private readonly _reported = new Set<number>();
  /** Sections of pages that were made ready for a turn. */
  private _held: ReadonlySet<number> = new Set();
  /** Sections that somebody waits for, once for each. */
  private readonly _awaited: number[] = [];
  private readonly _isOpen: () => boolean;

  constructor(
    private readonly _context: EngineContext,
    private readonly _book: OpenBook,
  ) {
    this._isOpen = _context.generations.sameBook();
  }

  model(section: number): SectionModel | undefined {
    return this._models.get(section);
  }

  mapper({ document, index }: SectionModel): CfiMapper {
    let mapper = this._mappers.get(document);
    if (!mapper) this._mappers.set(document, (mapper = new CfiMapper(document, index)));
    return mapper;
  }

  /** What a position names in the section; the nearest place when there is nothing exactly there. */
  placeOf(model: SectionModel, cfi: Cfi): ReadingPlace {
    return placeOfPoint(model, this.mapper(model).resolve(cfi));
  }

  /** As far as the section is laid out for the present geometry. */
  layout(section: number): SectionLayout | undefined {
    const layout = this._book.layouts.layoutOf(section);
    return layout?.spec.signature === this.spec.signature ? layout : undefined;
  }

  get spec(): LayoutSpec {
    return this._context.geometry.value.specFor(this._book.info);
  }

  /** The nearest section that turns go to, forwards or backwards. */
  neighbor(section: number, step: 1 | -1): number | undefined {
    const { spine } = this._book.info;
    for (let at = section + step; at >= 0 && at < spine.length; at += step) if (this.isRead(at)) return at;
    return undefined;
  }

  /** Part of the reading order, and not known to be damaged. */
  isRead(section: number): boolean {
    return this._book.info.spine[section]?.linear === true && !this._unreadable.has(section);
  }

  /** Fails for a section that can't be read. Turns pass it over from then on, until a later try succeeds. */
  loadModel(section: number): Promise<SectionModel> {
    const known = this._models.get(section);
    if (known) return Promise.resolve(known);
    const pending = this._requests.get(section);
    if (pending) return pending;
    const request = this.peekModel(section)
      .then((model) => {
        this._models.set(section, model);
        return model;
      })
      .finally(() => this._requests.delete(section));
    this._requests.set(section, request);
    return request;
  }

  /** The same for work that only looks through a section: it isn't kept. */
  async peekModel(section: number): Promise<SectionModel> {
    const known = this._models.get(section) ?? this._requests.get(section);
    if (known) return known;
    try {
      const model = await this._book.worker.section(section);
      this._unreadable.delete(section);
      return model;
    } catch (error) {
      this._unreadable.add(section);
      throw error;
    }
  }

  layOut(section: number): Promise<LaidOutSection> {
    return this._layOut(section, undefined);
  }

  /** The section until the page that shows the place stands, and while the text scrolls the one below it. */
  async layOutPlace(section: number, place: ReadingPlace): Promise<void> {
    const block = blockOfPlace(await this.loadModel(section), place);
    const { model, layout } = await this._layOut(section, endOfBlock(section, block));
    if (!this._context.geometry.value.flowing || layout.complete) return;
    await this.layOutPage(section, pageOfPlace(model, layout, place) + 1);
  }

  /** The section until the page stands, or all of it when it has fewer pages. */
  async layOutPage(section: number, page: number): Promise<LaidOutSection> {
    const sameLayout = this._context.generations.sameLayout();
    for (;;) {
      const model = await this.loadModel(section);
      const layout = this.layout(section);
      if (layout && (layout.complete || layout.pages[page])) return { model, layout };
      const laidOut = await this._layOut(section, page);
      if (!sameLayout()) return laidOut;
    }
  }

  /**
   * The nearest section that can be read, as far as it shows first when a reader comes from this one. Undefined at
   * either end of the book.
   */
  async enterNeighbor(from: number, step: 1 | -1): Promise<LaidOutSection | undefined> {
    const firstScreen = this._context.geometry.value.flowing ? 1 : 0;
    for (let next = this.neighbor(from, step); next !== undefined; next = this.neighbor(next, step)) {
      try {
        return await (step > 0 ? this.layOutPage(next, firstScreen) : this.layOut(next));
      } catch (error) {
        // A section that can't be read is no neighbour any more.
        if (this.isRead(next)) throw error;
      }
    }
    return undefined;
  }

  /**
   * Looks at all pages of a section that need not show. Undefined when the layout changed meanwhile; fails like
   * `loadModel`.
   */
  async inspect<T>(section: number, look: (laidOut: LaidOutSection) => T): Promise<T | undefined> {
    const sameLayout = this._context.generations.sameLayout();
    const model = await this.peekModel(section);
    if (!sameLayout()) return undefined;
    const held = this.layout(section);
    if (held?.complete) return look({ model, layout: held });
    const layout = await this._book.layouts.layOutAside(model, this.spec);
    try {
      return layout && sameLayout() ? look({ model, layout }) : undefined;
    } finally {
      layout?.dispose();
    }
  }

  /** Lays out the rest of the present section and its neighbours when nothing else is to do. */
  preloadAround(section: number): void {
    void this._preload(section, 'high');
    for (const neighbor of this._neighbors(section)) void this._preload(neighbor, 'normal');
  }

  hold(sections: Iterable<number>): void {
    this._held = new Set(sections);
  }

  /** Drops what lies farther than a section from the present one. Returns what stays. */
  evictFar(present: number): ReadonlySet<number> {
    const kept = new Set([present, ...this._neighbors(present), ...this._held, ...this._awaited]);
    for (const section of [...this._models.keys()]) {
      if (kept.has(section)) continue;
      this._models.delete(section);
      this._book.layouts.evict(section);
    }
    return kept;
  }

  /** Tells, once for each, which damaged sections were met on the way or at its end. */
  reportUnreadable(from: number, to: number): void {
    for (const section of this._unreadable) {
      if (section < Math.min(from, to) || section > Math.max(from, to) || this._reported.has(section)) continue;
      this._reported.add(section);
      this._context.events.emit({ kind: 'sectionSkipped', sectionIndex: section });
    }
  }

  /** The same where nothing that can be read follows. */
  reportUnreadableBeyond(section: number, step: 1 | -1): void {
    this.reportUnreadable(section, step > 0 ? this._book.info.spine.length : 0);
  }

  private _neighbors(section: number): readonly number[] {
    const both = [this.neighbor(section, -1), this.neighbor(section, 1)];
    return both.filter((neighbor) => neighbor !== undefined);
  }

  private async _layOut(section: number, until: LayoutGoal | undefined): Promise<LaidOutSection> {
    this._awaited.push(section);
    try {
      const model = await this.loadModel(section);
      return { model, layout: await this._ensureLaidOut(model, 'urgent', until) };
    } finally {
      this._awaited.splice(this._awaited.indexOf(section), 1);
    }
  }

  private async _ensureLaidOut(
    model: SectionModel,
    priority: LayoutPriority,
    until?: LayoutGoal,
  ): Promise<SectionLayout> {
    // Nobody would give up what a late step lays out for a closed book.
    if (!this._isOpen()) throw new BookWorkerException('disposed', 'worker disposed');
    return this._book.layouts.ensureLaidOut(model.index, model, this.spec, priority, { until });
  }

  private async _preload(section: number, priority: LayoutPriority): Promise<void> {
    if (this.layout(section)?.complete) return;
    const sameLayout = this._context.generations.sameLayout();
    try {
      const model = await this.loadModel(section);
      if (sameLayout()) await this._ensureLaidOut(model, priority);
    } catch {
      // Whoever goes there will hear of it.
    }
  }
}

/** No text is so long: the page that holds it is the block's last. */
function endOfBlock(section: number, block: number): Anchor {
  return { section, block, offset: Number.POSITIVE_INFINITY };
}
