/*
 * Carries one queued group operation to the service and fits the local state to the reply. `send`
 * picks the step, then announces and saves the result. An error that a step lets through is logged
 * and becomes false, which stops the queue with the operation still in it. After their requests
 * the steps look at `operation.isCurrent` before they touch the state, so a late reply can't
 * change it for an operation that has ended.
 */
import { debugLog, describeError } from '../../../common/debug_log.ts';
import { ApiException } from '../../api/api_exception.ts';
import { serviceCode } from '../../api/service_code.ts';
import type { HttpCatalogRepository } from '../../catalog/catalog_repository.ts';
import type { LibraryContext } from '../library_context.ts';
import type { ShelfGroupInfo, ShelfOp } from '../library_models.ts';
import type { LibraryOperation } from '../library_owner.ts';

/**
 * Sends what was done to groups before the service knew them. Each step may come again: the service knows a creation
 * by its client id, and the others end in the same state.
 */
export class ShelfGroupSteps {
  constructor(
    private readonly _context: LibraryContext,
    private readonly _catalog: HttpCatalogRepository,
  ) {}

  /** True when the queue may go on. */
  async send(op: ShelfOp, operation: LibraryOperation): Promise<boolean> {
    try {
      if (op.isCreateGroup) await this._create(op, operation);
      else if (op.isDeleteGroup) await this._delete(op, operation);
      else await this._rename(op, operation);
    } catch (error) {
      debugLog(`A group was not brought to the service: ${describeError(error)}`);
      return false;
    }
    if (!operation.isCurrent) return false;
    this._context.changed();
    // A failed save stops the queue as well, although the service has taken the step.
    return this._context.save();
  }

  private async _create(op: ShelfOp, operation: LibraryOperation): Promise<void> {
    const { state } = this._context;
    const name = op.name!.trim();
    const temporaryId = op.groupId!;
    let created: ShelfGroupInfo | undefined;
    try {
      created = await this._catalog.createGroup(name, op.clientId!);
    } catch (error) {
      // Just a taken name is settled here; other errors go on to `send`.
      if (codeOf(error) !== serviceCode.groupNameTaken || !operation.isCurrent) throw error;
      // If a deletion waits too, all operations of this temporary id are dropped together, without
      // another request.
      const ofGroup = state.pendingOps.filter(({ groupId }) => groupId === temporaryId);
      // It was deleted here before it ever existed there.
      if (ofGroup.some((other) => other.isDeleteGroup)) return state.dropOps(ofGroup);
      // Otherwise the local group merges into the one that holds the name. If the shelf shows no
      // such group, the first error is thrown again and the creation stays queued.
      created = (await this._catalog.fetchShelf()).groups.find((group) => group.name === name);
      if (!created) throw error;
      if (operation.isCurrent) state.groupConflict = { kind: 'merged', name };
    }
    if (operation.isCurrent) state.replaceGroup(temporaryId, created);
  }

  private async _delete(op: ShelfOp, operation: LibraryOperation): Promise<void> {
    // A repeated deletion meets an unknown group, which `unlessGone` accepts.
    await this._catalog.deleteGroup(op.groupId!).catch(unlessGone);
    if (!operation.isCurrent) return;
    this._context.state.removeGroup(op.groupId!);
    this._context.state.dropOps([op]);
  }

  private async _rename(op: ShelfOp, operation: LibraryOperation): Promise<void> {
    const { state } = this._context;
    const name = op.name!.trim();
    try {
      const renamed = await this._catalog.updateGroup(op.groupId!, name);
      if (operation.isCurrent) state.replaceGroupInfo(renamed);
    } catch (error) {
      // A taken name can't be solved by sending it again, so the conflict is noted and the
      // operation dropped below, as it is for a group that is gone. Other errors are rethrown
      // before the drop.
      if (codeOf(error) !== serviceCode.groupNameTaken) unlessGone(error);
      else if (operation.isCurrent) state.groupConflict = { kind: 'nameKept', name };
    }
    if (operation.isCurrent) state.dropOps([op]);
  }
}

function codeOf(error: unknown): number | undefined {
  return error instanceof ApiException ? error.code : undefined;
}

/** Another device has deleted the group: there is nothing left to do. */
export function unlessGone(error: unknown): void {
  // Made for `catch`: returning normally turns the rejection into success. An error that isn't an
  // `ApiException` has no code and is thrown again.
  if (codeOf(error) !== serviceCode.unknownGroup) throw error;
}
