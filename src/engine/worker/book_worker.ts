import { EventStream } from '../../common/async/event_stream.ts';
import { BookWorkerException } from '../book/book_errors.ts';
import type { BookInfo } from '../book/book_info.ts';
import type { SectionModel } from '../book/section_model.ts';
import { RDocument } from '../dom/node_tree.ts';
import { SectionText } from '../dom/section_text.ts';
import type { BookLocations, SearchEvent, SentenceNav } from './book_jobs.ts';
import type { BookFile, BookRequests, BookStreams, FromBook, JobProgress, ToBook } from './book_messages.ts';
import { noReply } from './book_messages.ts';
import { prepareBookThread, takeBookThread, type BookThread } from './book_thread.ts';

interface Pending {
  resolve(value: unknown): void;
  reject(error: unknown): void;
}

/** The page's handle of one open book, which is read on a thread of its own. */
export class BookWorker {
  /** What the book says of itself; fails with code "invalid" when it can't be opened. */
  readonly ready: Promise<BookInfo>;
  private readonly _thread: BookThread;
  private readonly _pending = new Map<number, Pending>();
  private readonly _streams = new Map<number, EventStream<unknown>>();
  private _lastId = 0;
  private _disposed = false;

  /** Starts a thread that waits for the next `spawn`. For the app's start, and again once a book shows. */
  static prepare(): void {
    prepareBookThread();
  }

  /** Takes bytes over: they can't be read here afterwards. */
  static async spawn(file: BookFile, english = false): Promise<BookWorker> {
    return new BookWorker(await takeBookThread(), file, english);
  }

  private constructor(thread: BookThread, file: BookFile, english: boolean) {
    this._thread = thread;
    thread.listen(
      (message) => this._receive(message),
      (reason) => this._fail(new BookWorkerException('error', reason)),
    );
    // Only a buffer of their own can be handed over; a larger one holds what others still need.
    const own = file instanceof Uint8Array && file.byteLength < file.buffer.byteLength ? file.slice() : file;
    this.ready = this._request('open', { file: own, english }, own instanceof Uint8Array ? [own.buffer] : []);
    this.ready.catch(() => undefined);
  }

  async section(index: number): Promise<SectionModel> {
    const { root, boxes, fontFaces, language } = await this._request('section', index);
    return { index, document: new RDocument(root), text: SectionText.fromBoxes(boxes), boxes, fontFaces, language };
  }

  /** A file of the book, fonts readable; undefined when it is missing or larger than `maxBytes`. */
  bytesOf(path: string, { maxBytes }: { maxBytes?: number } = {}): Promise<Uint8Array<ArrayBuffer> | undefined> {
    return this._request('resource', { path, maxBytes });
  }

  buildLocations(): Promise<BookLocations> {
    return this._request('locations', undefined);
  }

  /** The location number, from 1, of each entry of the contents; undefined where it leads nowhere. */
  tocPages(locations: BookLocations): Promise<readonly (number | undefined)[]> {
    return this._request('tocPages', locations);
  }

  /** Ends when every sentence of the book is known. Cancelling the stream only stops listening. */
  buildSentenceIndex(language: string): EventStream<JobProgress> {
    return this._stream('sentIndex', language);
  }

  sentenceNav(cfi: string): Promise<SentenceNav> {
    return this._request('sentNav', cfi);
  }

  /** A new search ends the one before it. Cancelling the stream only stops listening. */
  search(query: string, searchId: number): EventStream<SearchEvent> {
    return this._stream('search', [query, searchId]);
  }

  cancelSearch(searchId: number): void {
    if (!this._disposed) this._thread.post({ id: noReply, name: 'cancelSearch', payload: searchId }, []);
  }

  /** Ends the thread. Whatever was still asked fails with code "disposed". */
  dispose(): void {
    if (this._disposed) return;
    this._disposed = true;
    this._thread.terminate();
    this._fail(disposed());
  }

  private _request<Name extends keyof BookRequests>(
    name: Name,
    payload: BookRequests[Name]['payload'],
    transfer: Transferable[] = [],
  ): Promise<BookRequests[Name]['value']> {
    if (this._disposed) return Promise.reject(disposed());
    const id = ++this._lastId;
    return new Promise((resolve, reject) => {
      this._pending.set(id, { resolve: resolve as Pending['resolve'], reject });
      this._thread.post({ id, name, payload } as ToBook, transfer);
    });
  }

  private _stream<Name extends keyof BookStreams>(
    name: Name,
    payload: BookStreams[Name]['payload'],
  ): EventStream<BookStreams[Name]['event']> {
    const stream = new EventStream<BookStreams[Name]['event']>();
    if (this._disposed) {
      stream.end();
      return stream;
    }
    const id = ++this._lastId;
    this._streams.set(id, stream as EventStream<unknown>);
    this._thread.post({ id, name, payload } as ToBook, []);
    return stream;
  }

  private _receive(message: FromBook): void {
    const { id } = message;
    if ('event' in message) {
      this._streams.get(id)?.add(message.event);
    } else if ('end' in message) {
      this._streams.get(id)?.end();
      this._streams.delete(id);
    } else if ('error' in message) {
      const error = new BookWorkerException(message.error.code, message.error.message);
      this._pending.get(id)?.reject(error);
      this._pending.delete(id);
      this._streams.get(id)?.end({ error });
      this._streams.delete(id);
    } else {
      this._pending.get(id)?.resolve(message.value);
      this._pending.delete(id);
    }
  }

  private _fail(error: BookWorkerException): void {
    for (const { reject } of this._pending.values()) reject(error);
    this._pending.clear();
    for (const stream of this._streams.values()) stream.end(error.code === 'disposed' ? {} : { error });
    this._streams.clear();
  }
}

function disposed(): BookWorkerException {
  return new BookWorkerException('disposed', 'worker disposed');
}
