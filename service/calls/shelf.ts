import { randomUUID } from 'node:crypto';
import { serviceCode } from '../../src/data/api/service_code.ts';
import type { Catalog } from '../catalog.ts';
import type { LocalService } from '../local_service.ts';
import { failed, succeeded, unknownBook } from '../replies.ts';

interface Group {
  readonly id: string;
  readonly clientId: string;
  name: string;
}

interface Item {
  groupId: string | null;
  pinnedAt: string | null;
  readonly addedAt: string;
}

interface Shelf {
  groups: Group[];
  /** By book id. */
  readonly items: Record<string, Item>;
}

interface Operation {
  readonly op: string;
  readonly book_ids: readonly string[];
  readonly group_id?: string;
}

const unknownGroup = () => failed(404, serviceCode.unknownGroup, '分组不存在');
const nameTaken = () => failed(409, serviceCode.groupNameTaken, '组名已存在');

/** By account. */
export function shelfRecords({ state }: LocalService): Record<string, Shelf> {
  return state.area('shelves', () => ({}));
}

/** Each account's shelf of catalogue books, with its groups. */
export function addShelf(service: LocalService): void {
  const shelves = shelfRecords(service);
  const shelfOf = (userId: string) => (shelves[userId] ??= { groups: [], items: {} });
  const { accounts, catalog } = service;

  service.on(
    'GET',
    '/api/app/v1/shelf',
    accounts.only((_, userId) => succeeded(describe(shelfOf(userId), catalog))),
  );

  service.on(
    'POST',
    '/api/app/v1/shelf/ops',
    accounts.only(async ({ request }, userId) => {
      const { ops } = (await request.json()) as { readonly ops: readonly Operation[] };
      const shelf = shelfOf(userId);
      // All changes of a request or none.
      if (ops.some(({ book_ids: ids }) => ids.some((id) => !catalog.get(id)))) return unknownBook();
      if (ops.some(({ group_id: id }) => id !== undefined && !shelf.groups.some((group) => group.id === id))) {
        return unknownGroup();
      }
      for (const operation of ops) apply(operation, shelf);
      return succeeded(describe(shelf, catalog));
    }),
  );

  service.on(
    'POST',
    '/api/app/v1/shelf/groups',
    accounts.only(async ({ request }, userId) => {
      const { name, client_id: clientId = '' } = (await request.json()) as { name: string; client_id?: string };
      const shelf = shelfOf(userId);
      const earlier = shelf.groups.find((group) => clientId !== '' && group.clientId === clientId);
      if (earlier) return succeeded(describeGroup(earlier, shelf));
      if (shelf.groups.some((group) => group.name === name)) return nameTaken();
      const group = { id: randomUUID(), clientId, name };
      shelf.groups.push(group);
      return succeeded(describeGroup(group, shelf));
    }),
  );

  service.on(
    'PATCH',
    '/api/app/v1/shelf/groups/:id',
    accounts.only(async ({ request, params }, userId) => {
      const { name } = (await request.json()) as { name: string };
      const shelf = shelfOf(userId);
      const group = shelf.groups.find(({ id }) => id === params['id']);
      if (!group) return unknownGroup();
      if (shelf.groups.some((other) => other !== group && other.name === name)) return nameTaken();
      group.name = name;
      return succeeded(describeGroup(group, shelf));
    }),
  );

  service.on(
    'DELETE',
    '/api/app/v1/shelf/groups/:id',
    accounts.only(({ params }, userId) => {
      const shelf = shelfOf(userId);
      if (!shelf.groups.some(({ id }) => id === params['id'])) return unknownGroup();
      shelf.groups = shelf.groups.filter(({ id }) => id !== params['id']);
      for (const item of Object.values(shelf.items)) if (item.groupId === params['id']) item.groupId = null;
      return succeeded();
    }),
  );
}

function apply({ op, book_ids: ids, group_id: groupId }: Operation, { items }: Shelf): void {
  const now = new Date().toISOString();
  for (const id of ids) {
    if (op === 'add') items[id] ??= { groupId: null, pinnedAt: null, addedAt: now };
    if (op === 'remove') delete items[id];
    const item = items[id];
    if (!item) continue;
    if (op === 'move') item.groupId = groupId ?? null;
    if (op === 'ungroup') item.groupId = null;
    if (op === 'pin') item.pinnedAt ??= now;
    if (op === 'unpin') item.pinnedAt = null;
  }
}

function describe(shelf: Shelf, catalog: Catalog): unknown {
  return {
    groups: shelf.groups.map((group) => describeGroup(group, shelf)),
    items: Object.entries(shelf.items).map(([id, { groupId, pinnedAt, addedAt }]) => ({
      book: catalog.describeById(id),
      group_id: groupId,
      pinned_at: pinnedAt,
      added_at: addedAt,
    })),
  };
}

function describeGroup(group: Group, { groups, items }: Shelf): unknown {
  const count = Object.values(items).filter(({ groupId }) => groupId === group.id).length;
  return { id: group.id, name: group.name, sort: groups.indexOf(group), count };
}
