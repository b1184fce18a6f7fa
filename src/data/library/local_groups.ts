/*
 * Creates, renames, deletes and assigns shelf groups in the library state held by the shared
 * context. The public methods hand a closure to `_edit`, which queues it, runs it on the current
 * state and saves if the state was replaced. A refused save puts the old groups back, saves again
 * and rejects.
 */
import { SerialQueue } from '../../common/async/serial_queue.ts';
import type { LibraryContext } from './library_context.ts';
import type { ShelfGroupInfo } from './library_models.ts';
import { LibraryOfflineException } from './library_offline_exception.ts';
import { groupNamed, renamed, type ShelfGroups } from './shelf_groups.ts';

/** Groups of the local library. Edits run one after the other; one that can't be stored is undone. */
export class LocalGroups implements ShelfGroups {
  private readonly _edits = new SerialQueue();

  constructor(private readonly _context: LibraryContext) {}

  create(name: string): Promise<ShelfGroupInfo> {
    const { state } = this._context;
    return this._edit(() => {
      const { groups } = state.snapshot;
      const group = groupNamed(groups, name, `local:${crypto.randomUUID()}`);
      // When `groupNamed` hands back a group already in the list, nothing is set, so `_edit` sees
      // no change and writes nothing.
      if (!groups.includes(group)) state.setGroups([...groups, group]);
      return group;
    });
  }

  rename(id: string, name: string): Promise<ShelfGroupInfo> {
    const { state } = this._context;
    return this._edit(() => {
      state.setGroups(renamed(state.snapshot.groups, id, name));
      return state.group(id)!;
    });
  }

  delete(id: string): Promise<void> {
    return this._edit(() => this._context.state.removeGroup(id));
  }

  move(libraryId: string, groupId = ''): Promise<void> {
    const { state } = this._context;
    return this._edit(() => {
      const entry = state.entry(libraryId);
      // A group that isn't found clears the book's group, as `copyWith` takes undefined for a
      // value.
      if (entry) state.putEntry(entry.copyWith({ groupId: state.group(groupId)?.id }));
    });
  }

  private async _edit<T>(edit: () => T): Promise<T> {
    const operation = await this._context.owner.begin();
    return this._edits.run(async () => {
      operation.check();
      const { state } = this._context;
      const { snapshot, entries } = state;
      const result = edit();
      // Compared by identity, so an edit has to replace the snapshot or the entries; one changed
      // in place would not be saved.
      if (state.snapshot === snapshot && state.entries === entries) return result;
      this._context.changed();
      const stored = await this._context.save();
      operation.check();
      if (stored) return result;

      // Positions and pins may have changed meanwhile; only the groups go back.
      const groupsBefore = new Map(entries.map(({ id, groupId }) => [id, groupId]));
      state.setGroups(snapshot.groups);
      // Goes over the present entries: a book added during the save stays as it is, and one
      // removed meanwhile does not return.
      state.entries = state.entries.map((entry) =>
        groupsBefore.has(entry.id) ? entry.copyWith({ groupId: groupsBefore.get(entry.id) }) : entry,
      );
      this._context.changed();
      await this._context.save();
      throw new LibraryOfflineException('分组保存失败，请重试', 'Could not save the group. Try again.');
    });
  }
}
