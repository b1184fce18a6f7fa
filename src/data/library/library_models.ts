/*
 * Turns the JSON of a shelf and of its queued changes into read-only values and back. A snapshot
 * hands each group and item to that class's own reader, then drops those whose id came out empty.
 * Ids may arrive as numbers or text, but a group name that is no text throws and so fails the
 * whole snapshot. A change to a value builds a new one.
 */
import { parseIsoTime } from '../../common/format/iso_time.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { asInt, asObject, objectsOf, readOptionalText, readText, textForm } from '../../common/json_values.ts';
import { BookSummary, bookSummaryToJson } from '../catalog/book_summary.ts';

/** Reads a stored time back from any value; undefined when it holds none. */
export function parseTime(value: unknown): Date | undefined {
  return value instanceof Date ? value : parseIsoTime(textForm(value));
}

/** The user's shelf as the service has it, or the groups of the local library. */
export class ShelfSnapshot {
  /**
   * One shared instance serves as the default for every owner, so its lists must not be altered in
   * place.
   */
  static readonly empty = new ShelfSnapshot([], []);

  constructor(
    readonly groups: readonly ShelfGroupInfo[],
    readonly items: readonly ShelfItemModel[],
  ) {}

  static fromJson(json: JsonObject): ShelfSnapshot {
    // The filters run after the decoding, so even a group without an id throws if its name is a
    // number.
    return new ShelfSnapshot(
      objectsOf(json['groups'])
        .map(ShelfGroupInfo.fromJson)
        .filter(({ id }) => id !== ''),
      objectsOf(json['items'])
        .map(ShelfItemModel.fromJson)
        .filter(({ book }) => book.id !== ''),
    );
  }

  toJson(): JsonObject {
    return { groups: this.groups.map((group) => group.toJson()), items: this.items.map((item) => item.toJson()) };
  }
}

export class ShelfGroupInfo {
  constructor(
    readonly id: string,
    readonly name: string,
    readonly sort: number,
    readonly count: number,
  ) {}

  /**
   * Passed to `map` unbound, so it must not use `this`.
   */
  static fromJson(this: void, json: JsonObject): ShelfGroupInfo {
    return new ShelfGroupInfo(textForm(json['id']), readText(json['name']), asInt(json['sort']), asInt(json['count']));
  }

  toJson(): JsonObject {
    return { id: this.id, name: this.name, sort: this.sort, count: this.count };
  }

  /**
   * The id and count stay, so a group that the service has just created keeps both when it takes
   * over the local name.
   */
  copyWith({ name = this.name, sort = this.sort }: { readonly name?: string; readonly sort?: number }): ShelfGroupInfo {
    return new ShelfGroupInfo(this.id, name, sort, this.count);
  }
}

/** One catalogue book on the service's shelf. */
export class ShelfItemModel {
  constructor(
    readonly book: BookSummary,
    readonly groupId: string | undefined,
    readonly pinnedAt: Date | undefined,
    readonly addedAt: Date,
  ) {}

  static fromJson(this: void, json: JsonObject): ShelfItemModel {
    // Only null or a missing group id means no group; 7 becomes '7'. An unreadable `added_at`
    // becomes the start of 1970, because that field must hold a date.
    return new ShelfItemModel(
      BookSummary.fromJson(asObject(json['book']) ?? {}),
      json['group_id'] == null ? undefined : textForm(json['group_id']),
      parseTime(json['pinned_at']),
      parseTime(json['added_at']) ?? new Date(0),
    );
  }

  toJson(): JsonObject {
    return {
      book: bookSummaryToJson(this.book),
      group_id: this.groupId ?? null,
      pinned_at: this.pinnedAt?.toISOString() ?? null,
      added_at: this.addedAt.toISOString(),
    };
  }

  /** A clear flag wins over a given value. */
  copyWith(changes: {
    readonly book?: BookSummary;
    readonly groupId?: string;
    readonly pinnedAt?: Date;
    readonly clearGroup?: boolean;
    readonly clearPin?: boolean;
  }): ShelfItemModel {
    // `??` treats undefined as not given: `{ groupId: undefined }` keeps the old group, and only
    // the clear flags can empty a field.
    return new ShelfItemModel(
      changes.book ?? this.book,
      changes.clearGroup ? undefined : (changes.groupId ?? this.groupId),
      changes.clearPin ? undefined : (changes.pinnedAt ?? this.pinnedAt),
      this.addedAt,
    );
  }
}

/** One shelf change that waits for the service, which gets only `op`, `bookIds` and `groupId`. */
export class ShelfOp {
  readonly bookIds: readonly string[];
  readonly groupId: string | undefined;
  readonly migration: boolean;
  /**
   * The stored queue keeps a "create_group" only with a name, client id and group id, and a
   * "rename_group" only with a group id and a name that isn't blank.
   */
  readonly name: string | undefined;
  readonly clientId: string | undefined;

  /**
   * The queue tells changes apart by identity, so a rebuilt copy is another change even with equal
   * fields.
   */
  constructor(
    /** "add", "remove", "move", "ungroup", "pin", "unpin", "create_group", "rename_group" or "delete_group". */
    readonly op: string,
    fields: Partial<Pick<ShelfOp, 'bookIds' | 'groupId' | 'migration' | 'name' | 'clientId'>> = {},
  ) {
    this.bookIds = fields.bookIds ?? [];
    this.groupId = fields.groupId;
    this.migration = fields.migration ?? false;
    this.name = fields.name;
    this.clientId = fields.clientId;
  }

  static fromJson(json: JsonObject): ShelfOp {
    const ids = json['book_ids'] ?? [];
    // A missing list counts as empty, as group changes need no books. Anything else that is no
    // array throws, and the storage then takes the whole queue as unreadable.
    if (!Array.isArray(ids)) throw new TypeError('The book ids of a shelf change are no list.');
    return new ShelfOp(readText(json['op']), {
      bookIds: ids.map(textForm).filter((id) => id !== ''),
      groupId: json['group_id'] == null ? undefined : textForm(json['group_id']),
      migration: json['migration'] === true,
      name: readOptionalText(json['name']),
      clientId: json['client_id'] == null ? undefined : textForm(json['client_id']),
    });
  }

  toJson(): JsonObject {
    // Spreading `false` adds nothing, so absent fields leave no member behind, while `book_ids` is
    // written even when empty.
    return {
      op: this.op,
      book_ids: this.bookIds,
      ...(this.groupId !== undefined && { group_id: this.groupId }),
      ...(this.migration && { migration: true }),
      ...(this.name !== undefined && { name: this.name }),
      ...(this.clientId !== undefined && { client_id: this.clientId }),
    };
  }

  /**
   * While such a change is queued for a temporary group, other changes for that group don't count
   * as orphaned.
   */
  get isCreateGroup(): boolean {
    return this.op === 'create_group';
  }

  get isRenameGroup(): boolean {
    return this.op === 'rename_group';
  }

  get isDeleteGroup(): boolean {
    return this.op === 'delete_group';
  }
}
