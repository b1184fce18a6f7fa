import { prepareBookThread } from '../engine/worker/book_thread.ts';
import { installApp } from '../platform/installed_app.ts';

/** What waits until the reader has begun, whichever way: the agreements and the first screen have the connection alone. */
export function prepareReading(): void {
  prepareBookThread();
  void installApp();
}
