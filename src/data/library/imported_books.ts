import { StateError } from '../../common/errors.ts';
import { prepareBookImportAsync } from '../import/import_worker.ts';
import type { BookImportChoice } from '../import/prepare_book_import.ts';
import { pathsOf } from './book_files.ts';
import type { LibraryContext } from './library_context.ts';
import type { LibraryOperation } from './library_owner.ts';
import { LocalShelfEntry } from './local_shelf_entry.ts';

/** Brings books of the reader's own into the library and takes them out, each with its files. */
export class ImportedBooks {
  constructor(private readonly _context: LibraryContext) {}

  /** Always makes a new book, also of a file that is in the library already. Gives its id. A failed import leaves nothing behind. */
  async importFile(choice: BookImportChoice): Promise<string> {
    const operation = await this._context.owner.begin();
    const { bytes, cover, title, author, lang } = await prepareBookImportAsync(choice);
    operation.check();
    const id = `imp_${crypto.randomUUID()}`;
    const now = new Date();
    const entry = new LocalShelfEntry({
      ...{ id, title, author, lang },
      relPath: `books/${id}.epub`,
      coverUrl: cover ? `local:books/${id}.cover.${cover.ext}` : '',
      addedAt: now,
      lastOpenedAt: now,
    });
    const { files } = this._context;
    const [bookPath, coverPath] = pathsOf(entry);
    try {
      await files.write(bookPath!, bytes);
      operation.check();
      if (cover) await files.write(coverPath!, cover.bytes);
      operation.check();
    } catch (error) {
      await files.delete(pathsOf(entry));
      throw error;
    }
    if (!(await this.add(entry, operation))) throw new StateError('导入书籍保存失败');
    return id;
  }

  /** Lists a book whose files are on the device. False when that can't be stored: the files go again. */
  async add(entry: LocalShelfEntry, operation: LibraryOperation): Promise<boolean> {
    const { state } = this._context;
    state.putEntry(entry);
    this._context.changed();
    if ((await this._context.save({ device: true })) && operation.isCurrent) return true;
    state.removeEntry(entry.id);
    this._context.changed();
    await this._context.saveRemoval(pathsOf(entry));
    operation.check();
    return false;
  }

  /** False when that can't be stored: the book is back, as it would be at the next start. */
  async remove(entry: LocalShelfEntry, operation: LibraryOperation): Promise<boolean> {
    const { state } = this._context;
    const place = state.entries.indexOf(entry);
    state.removeEntry(entry.id);
    this._context.changed();
    if (await this._context.saveRemoval(pathsOf(entry))) return true;
    operation.check();
    state.putEntry(entry, place);
    this._context.changed();
    // Another write may have stored the list without it meanwhile.
    await this._context.save({ device: true });
    return false;
  }
}
