import { vi } from 'vitest';
import type { BlockBox } from '../../box/boxes.ts';
import { Cfi } from '../../cfi/cfi.ts';
import { CfiMapper } from '../../cfi/cfi_mapper.ts';
import { PlatformTextSegmenter } from '../../text/platform_text_segmenter.ts';
import { RuleTextSegmenter } from '../../text/rule_text_segmenter.ts';
import type { EngineEvent } from '../context/engine_events.ts';
import type { Location } from '../context/location.ts';
import type { OpeningPlace } from '../opening.ts';
import { textFragmentsOf } from '../place/text_fragments.ts';
import { ReaderEngine, type ReaderEngineStores } from '../reader_engine.ts';

export const phone = { width: 390, height: 844 };
export const tablet = { width: 1180, height: 820 };

/** A reader for tests that need no view: opens books, waits until nothing moves, and reads what shows. */
export class TestReader {
  readonly engine: ReaderEngine;
  readonly events: EngineEvent[] = [];
  readonly locations: Location[] = [];

  constructor(stores?: ReaderEngineStores) {
    this.engine = new ReaderEngine(new PlatformTextSegmenter(new RuleTextSegmenter()), stores);
    this.engine.events.listen((event) => this.events.push(event));
    this.engine.relocates.listen((location) => this.locations.push(location));
    this.engine.attachViewport(phone, 1);
    // Idle work, such as counting pages, waits until a test lets it run: it would take most of the test's time.
    this.engine.turnInProgress = true;
  }

  /** Gives idle work a while. */
  async idle(milliseconds: number): Promise<void> {
    this.engine.turnInProgress = false;
    await wait(milliseconds);
    this.engine.turnInProgress = true;
  }

  /** Until the pages of the present layout are numbered. */
  async count(): Promise<void> {
    const isCounted = () => this.events.findLast((event) => event.kind === 'tocPages')?.pages !== undefined;
    this.engine.turnInProgress = false;
    while (this.engine.bookPageTotal === undefined || !isCounted()) await wait(5);
    this.engine.turnInProgress = true;
  }

  /** The position of the first hit. */
  async find(text: string): Promise<string> {
    this.engine.search(text, 1);
    for (;;) {
      const found = this.events.find((event) => event.kind === 'searchResult');
      if (found) return found.results[0]!.cfi;
      await wait(5);
    }
  }

  open(bytes: Uint8Array, place?: Partial<OpeningPlace>, key = 'book'): Promise<unknown> {
    return whileTimePasses(this.engine.open(bytes.slice(), key, `${key}.epub`, 'en', place));
  }

  /** Waits until the reader rests on a page that is laid out. A scrolled place is told 200 ms later. */
  async settle({ scrolled = false } = {}): Promise<void> {
    const { engine } = this;
    for (let told = -1; told !== this.locations.length;) {
      told = this.locations.length;
      do await wait(5);
      while (engine.isOpen && !this._isAtRest);
      if (scrolled && engine.isFlowing) await wait(220);
    }
  }

  /** What can be read now, without blanks. */
  get text(): string {
    return this._lines
      .map(({ box, block, start, end }) => {
        const text = box.items.map((item) => (item.kind === 'text' ? item.text : '')).join('');
        const offsets = Array.from({ length: end - start }, (_, i) => block.textMap.paraToBlock(start + i));
        return offsets.map((at) => (at === undefined ? '' : text[at])).join('');
      })
      .join('')
      .replace(/\s/gu, '');
  }

  /** Undefined when what a position names shows now; else what was expected. Looks it up in the book's own tree. */
  missingAt(cfi: string): string | undefined {
    const model = this.engine.currentSectionModel!;
    const position = Cfi.tryParse(cfi);
    if (position?.spineIndex !== model.index) return `section ${position?.spineIndex}`;
    const { node, offset } = new CfiMapper(model.document, model.index).resolve(position);
    if (node.kind === 'text') {
      const shows = this._lines.some(({ box, block, start, end }) => {
        const at = block.textMap.paraFromRaw(node, offset);
        const isLast = at === block.textMap.length && at === end;
        return (
          box.items.some((item) => item.kind === 'text' && item.node === node) && at >= start && (at < end || isLast)
        );
      });
      return shows ? undefined : `“${node.text.slice(offset, offset + 20)}”`;
    }
    const names = (box: BlockBox): boolean =>
      box.element === node ||
      (box.kind === 'paragraph' && box.items.some((item) => item.kind === 'image' && item.element === node)) ||
      (box.kind === 'table' && box.rows.some((row) => row.cells.some(({ content }) => names(content))));
    const page = this.engine.currentPage!;
    const isShown = page.fragments.length === 0 || page.fragments.some(({ block }) => names(block.box));
    return isShown ? undefined : `<${node.tag}>`;
  }

  private get _isAtRest(): boolean {
    const { ready, currentPage } = this.engine;
    return ready.value && currentPage !== undefined && !this.engine['_session']!.relayout.isRunning;
  }

  /** The lines on view. */
  private get _lines() {
    return textFragmentsOf(this.engine.visibleFragments).flatMap(({ block, box, firstLine, lastLine, offset, rect }) =>
      block.lines
        .slice(firstLine, lastLine + 1)
        .filter(({ baseline, ascent, descent }) => {
          return offset.y + baseline + descent > rect.top + 1 && offset.y + baseline - ascent < rect.bottom - 1;
        })
        .map(({ start, end }) => ({ block, box, start, end })),
    );
  }
}

/** With fake timers too, which then run as far ahead. */
export async function wait(milliseconds: number): Promise<void> {
  if (vi.isFakeTimers()) await passTime(milliseconds);
  else await new Promise((resolve) => setTimeout(resolve, milliseconds));
}

/** Lets fake timers run ahead, while messages and promises take the time they need. */
export async function passTime(milliseconds: number): Promise<void> {
  for (let i = 0; i < 4; i++) {
    await new Promise((resolve) => setImmediate(resolve));
    await vi.advanceTimersByTimeAsync(milliseconds / 4);
  }
}

/** For work that waits for timers, which may be fake ones. */
export async function whileTimePasses<T>(work: Promise<T>): Promise<T> {
  let isDone = false;
  const end = () => {
    isDone = true;
  };
  work.then(end, end);
  while (!isDone && vi.isFakeTimers()) await passTime(4);
  return work;
}
