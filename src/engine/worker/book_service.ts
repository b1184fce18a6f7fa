import { debugLog, describeError, logFailure } from '../../common/debug_log.ts';
import { storedFile } from '../../platform/storage/stored_file.ts';
import { BookDocument } from '../book/book_document.ts';
import { BookOpenException } from '../book/book_errors.ts';
import type { SectionModel } from '../book/section_model.ts';
import { emptySentenceNav } from './book_jobs.ts';
import { buildBookLocations, locateContents } from './book_locations.ts';
import type { BookFile, BookRequests, FromBook, SentSection, ToBook } from './book_messages.ts';
import { BookSearcher } from './book_searcher.ts';
import { practise } from './practice.ts';
import { SentenceIndex } from './sentence_index.ts';
import { StepRunner } from './step_runner.ts';

/** The book's end of the line to the page: a worker's global scope, or a message port. */
export interface BookPort {
  postMessage(message: FromBook, transfer: Transferable[]): void;
  onmessage: ((event: MessageEvent<ToBook>) => void) | null;
}

/** Which whole-book job goes first: a search is waited for, the others are only needed later. */
const ranks = { search: 0, tocPages: 1, locations: 2, sentences: 3, practice: 4 };

/** Reads one book and answers the page's messages: sections and files before the next step of a long job. */
export class BookService {
  private readonly _port: BookPort;
  private readonly _jobs = new StepRunner();
  private _open: { book: BookDocument; searcher: BookSearcher; sentences: SentenceIndex | undefined } | undefined;

  constructor(port: BookPort) {
    this._port = port;
    port.onmessage = ({ data }) => void this._receive(data);
  }

  /** Makes use of the wait for a book. */
  practise(): void {
    const done = this._jobs.run(ranks.practice, practise());
    done.catch(logFailure('Practice'));
  }

  stop(): void {
    this._port.onmessage = null;
    this._jobs.stop();
  }

  private async _receive(message: ToBook): Promise<void> {
    const { id } = message;
    const onEvent = (event: unknown) => this._port.postMessage({ id, event }, []);
    try {
      switch (message.name) {
        case 'open': {
          this._jobs.stop();
          const book = BookDocument.open(await bytesOf(message.payload.file), message.payload.english);
          this._open = { book, searcher: new BookSearcher(book), sentences: undefined };
          return this._answer<'open'>(id, book.info);
        }
        case 'section':
          return this._answer<'section'>(id, toSent(this._opened.book.section(message.payload)));
        case 'resource': {
          const bytes = this._opened.book.bytesOf(message.payload.path, message.payload.maxBytes);
          return this._answer<'resource'>(id, bytes, bytes ? [bytes.buffer] : []);
        }
        case 'sentNav':
          return this._answer<'sentNav'>(id, this._opened.sentences?.nav(message.payload) ?? emptySentenceNav);
        case 'locations': {
          const steps = buildBookLocations(this._opened.book);
          return this._answer<'locations'>(id, await this._jobs.run(ranks.locations, steps));
        }
        case 'tocPages': {
          const steps = locateContents(this._opened.book, message.payload);
          return this._answer<'tocPages'>(id, await this._jobs.run(ranks.tocPages, steps));
        }
        case 'sentIndex': {
          const sentences = new SentenceIndex(this._opened.book);
          this._opened.sentences = sentences;
          await this._jobs.run(ranks.sentences, sentences.build(message.payload), onEvent);
          return this._port.postMessage({ id, end: true }, []);
        }
        case 'search': {
          const [query, searchId] = message.payload;
          await this._jobs.run(ranks.search, this._opened.searcher.run(query, searchId), onEvent);
          return this._port.postMessage({ id, end: true }, []);
        }
        case 'cancelSearch':
          return this._opened.searcher.cancel(message.payload);
      }
    } catch (error) {
      debugLog(`Book request "${message.name}": ${describeError(error)}`);
      const code = error instanceof BookOpenException ? error.code : 'error';
      const text = error instanceof Error ? error.message : String(error);
      this._port.postMessage({ id, error: { code, message: text } }, []);
    }
  }

  private get _opened(): NonNullable<BookService['_open']> {
    if (!this._open) throw new Error('no book is open');
    return this._open;
  }

  private _answer<Name extends keyof BookRequests>(
    id: number,
    value: BookRequests[Name]['value'],
    transfer: Transferable[] = [],
  ): void {
    this._port.postMessage({ id, value }, transfer);
  }
}

async function bytesOf(file: BookFile): Promise<Uint8Array> {
  if (file instanceof Uint8Array) return file;
  const blob = file instanceof Blob ? file : await (await storedFile(file)).getFile();
  return new Uint8Array(await blob.arrayBuffer());
}

/** Without what the page builds itself. */
function toSent({ index, document, boxes, fontFaces, language }: SectionModel): SentSection {
  return { index, root: document.root, boxes, fontFaces, language };
}
