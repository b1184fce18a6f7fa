import { BookWorker } from '../../src/engine/worker/book_worker.ts';

declare global {
  interface Window {
    /** For tests and measurements of the real thread. */
    BookWorker: typeof BookWorker;
  }
}

window.BookWorker = BookWorker;
