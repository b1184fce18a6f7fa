import { BookWorkerException } from '../book/book_errors.ts';
import { Cfi } from '../cfi/cfi.ts';
import { FontRegistry } from '../layout/font_registry.ts';
import { ImageStore, imageResourceLimits } from '../layout/image_store.ts';
import { LayoutEngine } from '../layout/layout_engine.ts';
import { BookContents } from '../worker/book_contents.ts';
import type { BookFile } from '../worker/book_messages.ts';
import { BookWorker } from '../worker/book_worker.ts';
import type { EngineContext } from './context/engine_context.ts';
import type { OpenBook } from './context/open_book.ts';
import { sectionAtFraction } from './place/book_fraction.ts';
import type { Sections } from './place/sections.ts';
import type { ReadingSession } from './reading_session.ts';

/** Where a book opens. */
export interface OpeningPlace {
  readonly initialCfi: string;
  /** Of the book; counts when the position leads nowhere. */
  readonly initialFraction: number;
}

export function superseded(): BookWorkerException {
  return new BookWorkerException('disposed', 'open superseded');
}

/** Starts the book's thread and what the page needs of it. Fails when another opening or a closing came between. */
export async function startBook(
  file: BookFile,
  { key, language, english }: Pick<OpenBook, 'key' | 'language'> & { readonly english: boolean },
  { appearance, scheduler }: EngineContext,
  isCurrent: () => boolean,
): Promise<OpenBook> {
  const worker = await BookWorker.spawn(file, english);
  try {
    const info = isCurrent() ? await worker.ready : undefined;
    if (!info || !isCurrent()) throw superseded();
    const images = new ImageStore(
      (path) => worker.bytesOf(path),
      (path) => worker.bytesOf(path, { maxBytes: imageResourceLimits.maxFileBytes }),
    );
    const layouts = new LayoutEngine(new FontRegistry(), images, appearance.paintSpec, scheduler);
    return { key, language, info, contents: new BookContents(info), worker, images, layouts };
  } catch (error) {
    worker.dispose();
    throw error;
  }
}

/** Shows the first page. Goes there again when the view or the settings change meanwhile. */
export async function showFirstPage(
  session: ReadingSession,
  title: string,
  place: OpeningPlace,
  { geometry }: EngineContext,
  isCurrent: () => boolean,
): Promise<void> {
  for (let seen; seen !== geometry.value;) {
    seen = geometry.value;
    await Promise.all([session.count.load(), goToPlace(session, place, isCurrent)]);
    if (isCurrent()) await session.window.layOutPresent();
    if (!isCurrent()) throw superseded();
  }
  // What was painted on the way lacks the page's number.
  session.pictures.repaint();
  // In the same step: whatever changes from now on has the page laid out anew.
  session.start(title);
}

/** Where the reader was, else where the book begins. A chapter that can't be read is passed over. */
async function goToPlace(session: ReadingSession, place: OpeningPlace, isCurrent: () => boolean): Promise<void> {
  const { navigation, sections, book } = session;
  const { initialCfi, initialFraction } = place;
  const cfi = Cfi.tryParse(initialCfi);
  if (cfi && (await navigation.goToCfi(initialCfi, { keep: true }))) return;
  const isFraction = Number.isFinite(initialFraction) && initialFraction > 0;
  if (isFraction && isCurrent() && (await navigation.goToFraction(initialFraction))) return;

  const { spine } = book.info;
  const wanted =
    (cfi && navigation.sectionOf(cfi)) ??
    (isFraction ? sectionAtFraction(book.info, initialFraction).section : undefined) ??
    Math.max(
      0,
      spine.findIndex(({ linear }) => linear),
    );
  let failure: unknown;
  for (const section of outwards(sections, wanted)) {
    if (!isCurrent()) return;
    try {
      await navigation.goToSection(section);
      return;
    } catch (error) {
      // What keeps a sound chapter from showing keeps the others, too.
      if (sections.isRead(section)) throw error;
      failure = error;
    }
  }
  throw failure;
}

/** The section itself, the ones after it, then the ones before. */
function* outwards(sections: Sections, from: number): Generator<number> {
  yield from;
  for (const step of [1, -1] as const) {
    for (let next = sections.neighbor(from, step); next !== undefined; next = sections.neighbor(next, step)) yield next;
  }
}
