import { noReply, type FromBook } from './book_messages.ts';
import { BookService } from './book_service.ts';

declare const self: DedicatedWorkerGlobalScope;

const service = new BookService(self);
self.postMessage({ id: noReply, value: undefined } satisfies FromBook);
service.practise();
