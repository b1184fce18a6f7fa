import { BookService } from './book_service.ts';
import type { BookThread } from './book_thread.ts';

/** Reads a book in the caller's own thread, through the same messages as a worker. */
export function startLocalBookThread(): BookThread {
  const { port1, port2 } = new MessageChannel();
  const service = new BookService(port2);
  return {
    post: (message, transfer) => port1.postMessage(message, transfer),
    listen: (onMessage) => {
      port1.onmessage = ({ data }) => onMessage(data);
    },
    terminate() {
      service.stop();
      port1.close();
    },
  };
}
