/*
 * Takes a CFI string to its text and lights it up. Both public methods share one private step,
 * which parses the string, navigates there and looks up the section's model and the starting
 * place. A search hit takes its end from the CFI itself, while a sentence is found by segmenting
 * the text of the leaf. Boxes are asked for only after the navigation, because they are measured
 * on what is then on view.
 */
import type { SectionModel } from '../../book/section_model.ts';
import { Cfi } from '../../cfi/cfi.ts';
import type { ReadingPlace } from '../../cfi/reading_place.ts';
import { ReadingText, segmentAt, trimRange } from '../../text/reading_text.ts';
import type { EngineContext } from '../context/engine_context.ts';
import type { OpenBook } from '../context/open_book.ts';
import type { Navigation } from '../pages/navigation.ts';
import type { Sections } from '../place/sections.ts';
import type { VisibleText } from './visible_text.ts';

/** Jumps to a piece of text and lets it light up for a moment. */
export class TextFlashes {
  constructor(
    private readonly _context: EngineContext,
    private readonly _book: OpenBook,
    private readonly _sections: Sections,
    private readonly _navigation: Navigation,
    private readonly _text: VisibleText,
  ) {}

  /** A match that runs on into the next paragraph lights up to its paragraph's end. */
  async goToSearchHit(text: string): Promise<void> {
    const target = await this._goTo(text);
    if (!target?.cfi.end) return;
    const { model, cfi, start } = target;
    // The end is only a list of steps, so it is joined to the package path as a point CFI before
    // it can be placed.
    const endPoint = Cfi.tryParse(`${Cfi.stepsToString(cfi.packagePath)}!${Cfi.stepsToString(cfi.end!)}`);
    const end = endPoint && this._sections.placeOf(model, endPoint);
    const to = end?.leaf === start.leaf ? end.offset : model.text.leaves[start.leaf]!.text.length;
    this._context.highlights.flashSearch(this._text.boxesOf(model.index, start.leaf, { start: start.offset, end: to }));
  }

  async goToSentence(text: string): Promise<void> {
    // Taken before the navigation, so that the check before the flash spans both waits.
    const sameLayout = this._context.generations.sameLayout();
    const target = await this._goTo(text);
    if (!target) return;
    const { model, start } = target;
    const reading = new ReadingText(model.text.leaves[start.leaf]!.paragraph);
    const sentences = await this._context.segmenter.sentences(reading.text, this._book.language);
    const sentence = segmentAt(sentences, reading.indexOf(start.offset));
    const range = sentence && trimRange(reading.text, sentence);
    if (!range || !sameLayout()) return;
    this._context.highlights.flashSentence(this._text.boxesOf(model.index, start.leaf, reading.blockRange(range)));
  }

  private async _goTo(
    text: string,
  ): Promise<{ readonly model: SectionModel; readonly cfi: Cfi; readonly start: ReadingPlace } | undefined> {
    const cfi = Cfi.tryParse(text);
    if (!cfi || !(await this._navigation.goToCfi(text))) return undefined;
    const section = this._navigation.sectionOf(cfi);
    const model = section === undefined ? undefined : this._sections.model(section);
    const start = model && this._sections.placeOf(model, cfi);
    // Checking the leaf here is what lets both callers index `leaves` without a test of their own.
    return start && model.text.leaves[start.leaf] ? { model, cfi, start } : undefined;
  }
}
