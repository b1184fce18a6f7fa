import { debugLog, describeError } from '../../../common/debug_log.ts';
import { ApiException } from '../../api/api_exception.ts';
import { serviceCode } from '../../api/service_code.ts';
import type { HttpCatalogRepository } from '../../catalog/catalog_repository.ts';
import type { LibraryContext } from '../library_context.ts';
import type { ShelfOp } from '../library_models.ts';
import type { LibraryOperation } from '../library_owner.ts';
import { largestBatch } from '../library_state.ts';
import { ShelfGroupSteps } from './shelf_group_steps.ts';

/**
 * Sends the queued shelf changes in their order. Each request has a key that is stored with the queue before it
 * leaves, so that one whose reply was lost comes again as the same request and takes effect once.
 */
export class ShelfQueue {
  private readonly _groups: ShelfGroupSteps;

  constructor(
    private readonly _context: LibraryContext,
    private readonly _catalog: HttpCatalogRepository,
  ) {
    this._groups = new ShelfGroupSteps(_context, _catalog);
  }

  /** True when the queue is empty; false when the rest has to wait for another run. */
  async send(operation: LibraryOperation): Promise<boolean> {
    const { state } = this._context;
    while (state.pendingOps.length > 0) {
      state.forgetGroup(state.orphanedOps);
      // Groups first: the other changes name them.
      const group =
        state.pendingOps.find((op) => op.isCreateGroup) ??
        state.pendingOps.find((op) => op.isDeleteGroup) ??
        state.pendingOps.find((op) => op.isRenameGroup);
      const batch = state.batch?.ops ?? state.pendingOps.slice(0, largestBatch);
      const sent = group ? await this._groups.send(group, operation) : await this._submit(batch, operation);
      if (!sent || !operation.isCurrent) return false;
    }
    return true;
  }

  private async _submit(ops: readonly ShelfOp[], operation: LibraryOperation): Promise<boolean> {
    const { state } = this._context;
    if (ops.length === 0) return this._context.save();
    const { key } = (state.batch ??= { key: crypto.randomUUID(), ops });
    if (!(await this._context.save()) || !operation.isCurrent) return false;
    try {
      await this._catalog.submitOps(ops, key);
    } catch (error) {
      debugLog(`Shelf changes were not sent: ${describeError(error)}`);
      return operation.isCurrent && error instanceof ApiException && this._settleRefused(ops, error.code, operation);
    }
    return operation.isCurrent && this._settle(ops);
  }

  private _settle(ops: readonly ShelfOp[]): Promise<boolean> {
    this._context.state.dropOps(ops);
    this._context.state.batch = undefined;
    return this._context.save();
  }

  /** A refusal concerns the whole request, and stays the same under the same key. */
  private async _settleRefused(ops: readonly ShelfOp[], code: number, operation: LibraryOperation): Promise<boolean> {
    const { state } = this._context;
    if (code === serviceCode.unknownGroup) return this._dropLostGroups(ops, operation);
    if (code !== serviceCode.unknownBook) return false;
    if (ops.length > 1) {
      state.batch = undefined;
      for (const op of ops) {
        // Another change has taken the place of the one before, and must not be overtaken.
        if (state.pendingOps[0] !== op) break;
        if (!(await this._submit([op], operation))) return false;
      }
      return true;
    }
    const [{ op, bookIds }] = ops as [ShelfOp];
    if (op === 'add') state.removeItems(bookIds);
    this._context.changed();
    return this._settle(ops);
  }

  /** Another device has deleted a group into which books were moved here. */
  private async _dropLostGroups(ops: readonly ShelfOp[], operation: LibraryOperation): Promise<boolean> {
    const { groups } = await this._catalog.fetchShelf().catch(() => ({ groups: undefined }));
    const lost = ops.filter(({ groupId }) => groupId !== undefined && !groups?.some(({ id }) => id === groupId));
    if (!groups || lost.length === 0 || !operation.isCurrent) return false;
    this._context.state.forgetGroup(lost);
    this._context.state.batch = undefined;
    return this._context.save();
  }
}
