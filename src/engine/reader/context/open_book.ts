import type { BookInfo } from '../../book/book_info.ts';
import type { ImageStore } from '../../layout/image_store.ts';
import type { LayoutEngine } from '../../layout/layout_engine.ts';
import type { BookContents } from '../../worker/book_contents.ts';
import type { BookWorker } from '../../worker/book_worker.ts';

/** One opened book and what belongs to it alone. */
export interface OpenBook {
  /** Under which its tables are stored. */
  readonly key: string;
  /** As the app knows it, never empty. */
  readonly language: string;
  readonly info: BookInfo;
  readonly contents: BookContents;
  readonly worker: BookWorker;
  readonly images: ImageStore;
  readonly layouts: LayoutEngine;
}
