import { StateError } from '../../common/errors.ts';
import { prepareBookImportAsync } from '../import/import_worker.ts';
import type { BookImportChoice } from '../import/prepare_book_import.ts';
import { pathsOf } from './book_files.ts';
import type { LibraryContext } from './library_context.ts';
import type { LibraryOperation } from './library_owner.ts';
import { LocalShelfEntry } from './local_shelf_entry.ts';

/** Brings inspected files into the library. A failed import leaves nothing behind. */
export class ImportedBooks {
  constructor(private readonly _context: LibraryContext) {}

  /** Always makes a new book, also of a file that is in the library already. Gives its id. */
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
    return this._add(entry, operation);
  }

  private async _add(entry: LocalShelfEntry, operation: LibraryOperation): Promise<string> {
    const { state, files } = this._context;
    state.putEntry(entry);
    this._context.changed();
    const stored = await this._context.save({ device: true });
    if (stored && operation.isCurrent) return entry.id;
    state.removeEntry(entry.id);
    files.drop(pathsOf(entry));
    this._context.changed();
    await this._context.save({ device: true });
    operation.check();
    throw new StateError('导入书籍保存失败');
  }
}
