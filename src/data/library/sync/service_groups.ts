/*
 * Changes groups in two ways, depending on whether the id is temporary. Creations and edits of
 * temporary groups alter the local state, queue a `ShelfOp`, save and start a sync run. A group
 * with a service id is renamed or deleted by a request first, and the state follows only on
 * success. Callers may hold an id from before a sync run, so given ids go through `presentGroupId`
 * first.
 */
import { TransportError } from '../../api/transport_error.ts';
import type { HttpCatalogRepository } from '../../catalog/catalog_repository.ts';
import type { LibraryContext } from '../library_context.ts';
import { type ShelfGroupInfo, ShelfOp } from '../library_models.ts';
import { LibraryOfflineException } from '../library_offline_exception.ts';
import { isTempGroupId } from '../library_state.ts';
import { groupNamed, renamed, type ShelfGroups } from '../shelf_groups.ts';
import { unlessGone } from './shelf_group_steps.ts';

/**
 * Groups that the service keeps. One that it doesn't know yet is changed here and sent later; for the others it is
 * asked at once.
 */
export class ServiceGroups implements ShelfGroups {
  constructor(
    private readonly _context: LibraryContext,
    private readonly _catalog: HttpCatalogRepository | undefined,
    private readonly _sync: () => Promise<boolean>,
  ) {}

  async create(name: string): Promise<ShelfGroupInfo> {
    const operation = await this._context.owner.begin();
    const { state } = this._context;
    const { groups } = state.snapshot;
    const clientId = crypto.randomUUID();
    const group = groupNamed(groups, name, `tmp:${clientId}`);
    // For a known name `groupNamed` returns the very object from the list, so identity tells it
    // from a new group, and nothing is queued.
    if (groups.includes(group)) return group;
    state.setGroups([...groups, group]);
    state.enqueue(new ShelfOp('create_group', { groupId: group.id, name: group.name, clientId }));
    await this._store();
    operation.check();
    // The sync run may have put the service's group in place of the temporary one, so the group is
    // looked up again under its present id.
    return state.group(state.presentGroupId(group.id)) ?? group;
  }

  async rename(givenId: string, name: string): Promise<ShelfGroupInfo> {
    const operation = await this._context.owner.begin();
    const { state } = this._context;
    const id = state.presentGroupId(givenId);
    if (!isTempGroupId(id)) {
      // The name goes out as given; the checks in `renamed` apply only to temporary groups.
      const changed = await this._ask((catalog) => catalog.updateGroup(id, name));
      operation.check();
      state.replaceGroupInfo(changed);
      this._context.changed();
      await this._context.save();
      operation.check();
      return changed;
    }
    // Throws before any change if the group is missing or the name is invalid or taken, so the
    // lookup below finds the group.
    state.setGroups(renamed(state.snapshot.groups, id, name));
    const group = state.group(id)!;
    const creation = state.createOpOf(id);
    // Earlier renames are superseded, so one at most is left. A group created as “A”, renamed to
    // “B” and back to “A” needs none, because the waiting creation already carries the name.
    state.dropOps(state.pendingOps.filter((op) => op.isRenameGroup && op.groupId === id));
    if (group.name !== creation?.name?.trim()) {
      state.enqueue(new ShelfOp('rename_group', { groupId: id, name: group.name, clientId: creation?.clientId }));
    }
    await this._store();
    operation.check();
    return state.group(state.presentGroupId(id)) ?? group;
  }

  async delete(givenId: string): Promise<void> {
    const operation = await this._context.owner.begin();
    const { state } = this._context;
    const id = state.presentGroupId(givenId);
    if (isTempGroupId(id)) {
      const creation = state.createOpOf(id);
      // Renames and moves lose their point with the group; the creation is kept out of this list.
      state.forgetGroup(state.pendingOps.filter((op) => op.groupId === id && !op.isCreateGroup));
      // The creation may be under way, so it is undone rather than taken back.
      if (creation) state.enqueue(new ShelfOp('delete_group', { groupId: id, clientId: creation.clientId }));
      state.removeGroup(id);
      await this._store();
    } else {
      // A group that the service no longer knows counts as deleted. Other errors leave before the
      // state is touched, so the group stays on the shelf.
      await this._ask((catalog) => catalog.deleteGroup(id).catch(unlessGone));
      operation.check();
      state.removeGroup(id);
      this._context.changed();
      await this._context.save();
    }
    operation.check();
  }

  async move(libraryId: string, givenId = ''): Promise<void> {
    const operation = await this._context.owner.begin();
    const { state } = this._context;
    const groupId = state.presentGroupId(givenId);
    const entry = state.entry(libraryId);
    const bookId = state.catalogId(libraryId);
    if (entry) {
      // An id that no group has gives undefined here, the same as moving the book out of its
      // group.
      state.putEntry(entry.copyWith({ groupId: state.group(groupId)?.id }));
      this._context.changed();
      await this._context.save();
    } else if (bookId !== undefined && state.item(bookId)) {
      const change = groupId === '' ? { clearGroup: true } : { groupId };
      state.changeItems((item) => (item.book.id === bookId ? item.copyWith(change) : item));
      const bookIds = [bookId];
      // Queued even when the target is temporary: the operation then carries the temporary id.
      state.enqueue(groupId === '' ? new ShelfOp('ungroup', { bookIds }) : new ShelfOp('move', { bookIds, groupId }));
      await this._store();
    }
    operation.check();
  }

  /** A failed write is made up for by the next run. */
  private async _store(): Promise<void> {
    this._context.changed();
    await this._context.save();
    await this._sync();
  }

  /**
   * Turns a `TransportError` or an absent catalogue into the offline exception; a refusal by the
   * service reaches the caller unchanged.
   */
  private async _ask<T>(request: (catalog: HttpCatalogRepository) => Promise<T>): Promise<T> {
    try {
      // The `await` keeps a rejection inside this `try`; a bare return of the promise would bypass
      // the `catch`.
      if (this._catalog) return await request(this._catalog);
    } catch (error) {
      if (!(error instanceof TransportError)) throw error;
    }
    throw new LibraryOfflineException('网络不可用', 'No network connection.');
  }
}
