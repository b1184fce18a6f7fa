import { CoreScope } from '../../app/core_scope.ts';
import { openReader } from '../../app/routes.tsx';
import type { LibraryBook } from '../../data/library/library_book.ts';
import type { ViewContext } from '../../ui/view_context.ts';
import { ShelfActions } from './shelf_actions.ts';
import { ShelfContents } from './shelf_contents.ts';
import { needsDownload, ShelfDownloads } from './shelf_downloads.ts';

/** A page of books, the shelf or one of its groups: a front over what it shows and what is done there. */
export class ShelfScreen {
  readonly contents: ShelfContents;
  readonly downloads: ShelfDownloads;
  readonly actions: ShelfActions;

  constructor(
    readonly context: ViewContext,
    groupId?: string,
  ) {
    const scope = CoreScope.of(context);
    this.contents = new ShelfContents(scope, groupId);
    this.downloads = new ShelfDownloads(scope);
    this.actions = new ShelfActions(context, this.contents, this.downloads);
  }

  async onBookTap(book: LibraryBook): Promise<void> {
    const { context } = this;
    const { selection, isCatalog } = this.contents;
    if (selection.active) return selection.toggle(book.id);
    if (!needsDownload(book)) return void openReader(context, book.toShelfBook());
    if (!isCatalog || this.downloads.progressOf(book.bookId) !== undefined) return;
    if (book.bookId === undefined) return this.actions.toast(context.tr('无法下载', "Couldn't download"));
    const { place } = context.navigator;
    const downloaded = await this.actions.fetch(book.bookId);
    // It must not cover what the reader has turned to since; it then just stands here.
    if (downloaded && context.navigator.place === place && !selection.active)
      void openReader(context, downloaded.toShelfBook());
  }

  onBookLongPress({ id }: LibraryBook): void {
    const { selection } = this.contents;
    selection.select([...selection.ids, id]);
  }

  dispose(): void {
    this.contents.dispose();
  }
}
