import { logFailure } from '../../common/debug_log.ts';
import { BookWorkerException } from '../book/book_errors.ts';
import type { FromBook, ToBook } from './book_messages.ts';

/** A thread that can read one book. */
export interface BookThread {
  post(message: ToBook, transfer: Transferable[]): void;
  /** Replaces the listener; `onFailure` hears of a thread that broke down. */
  listen(onMessage: (message: FromBook) => void, onFailure: (reason: string) => void): void;
  terminate(): void;
}

let waiting: Promise<BookThread> | undefined;

/** Starts a thread ahead of time: loading its code takes longer than opening a book. */
export function prepareBookThread(): void {
  // In Node there is no code to load ahead, and a waiting port would keep the program from ending.
  if (waiting || import.meta.env.SSR) return;
  waiting = startBookThread();
  waiting.catch(logFailure('Book thread'));
}

/** The waiting thread, else a new one. */
export async function takeBookThread(): Promise<BookThread> {
  const prepared = waiting;
  waiting = undefined;
  return (await prepared?.catch(() => undefined)) ?? startBookThread();
}

async function startBookThread(): Promise<BookThread> {
  // Tests and tools in Node read books in their own thread. The app's build drops this branch and what it loads.
  if (import.meta.env.SSR) return (await import('./local_book_thread.ts')).startLocalBookThread();

  const worker = new Worker(new URL('./book.worker.ts', import.meta.url), { type: 'module', name: 'vuna-book-worker' });
  const thread: BookThread = {
    post: (message, transfer) => worker.postMessage(message, transfer),
    listen(onMessage, onFailure) {
      worker.onmessage = (event: MessageEvent<FromBook>) => onMessage(event.data);
      worker.onerror = (event) => onFailure(event.message || 'the book worker could not be loaded');
      worker.onmessageerror = () => onFailure('a message of the book worker could not be read');
    },
    terminate: () => worker.terminate(),
  };
  try {
    await new Promise<void>((resolve, reject) => {
      thread.listen(
        () => resolve(),
        (reason) => reject(new BookWorkerException('error', reason)),
      );
    });
  } catch (error) {
    worker.terminate();
    throw error;
  }
  return thread;
}
