import { asObject, decodeJson } from '../../common/json_values.ts';
import type { Preferences } from '../../platform/storage/preferences.ts';
import type { AuthTokens } from './auth_tokens.ts';
import { insist } from './insist.ts';

const recordKey = 'vuna.reader.owner.v1';

/**
 * Whose data the device shows. All guests share one owner, so that books, notes and positions outlive their sessions.
 * An account that grew out of a guest takes that owner along; any other account's owner is its user id.
 */
export class ReaderOwners {
  /** The owner of the last account, from which the next start goes on before it has read the tokens. */
  private _current: string;
  private _guest: string;
  /** The latest guests of the guests' owner. One may be an account by now, although the reply that said so was lost. */
  private _guestUsers: readonly string[];
  private readonly _accounts: Map<string, string>;

  constructor(
    private readonly _preferences: Preferences,
    private readonly _over: () => boolean,
  ) {
    const record = asObject(decodeJson(_preferences.getString(recordKey)));
    const { guest, current, guestUsers } = record ?? {};
    this._guestUsers = Array.isArray(guestUsers) ? guestUsers.filter(isOwner) : [];
    this._guest = isOwner(guest) ? guest : newOwner();
    this._current = isOwner(current) ? current : this._guest;
    const accounts = Object.entries(asObject(record?.['accounts']) ?? {});
    this._accounts = new Map(accounts.filter((entry): entry is [string, string] => isOwner(entry[1])));
    if (!isOwner(guest) || !isOwner(current)) this._store();
  }

  get current(): string {
    return this._current;
  }

  /** Turns to the owner of the session's account, to the guests' without a session. */
  follow(tokens: AuthTokens | undefined): void {
    const before = this._current;
    this._current = tokens ? this._ownerOf(tokens) : this._guest;
    if (this._current !== before) this._store();
  }

  /** Gives up an owner whose data was deleted: nobody files under its id again. */
  retire(owner: string): void {
    for (const [userId, taken] of this._accounts) if (taken === owner) this._accounts.delete(userId);
    if (this._guest === owner) this._guest = newOwner();
    this._store();
  }

  private _ownerOf({ user, outcome }: AuthTokens): string {
    const taken = this._accounts.get(user.id);
    if (taken !== undefined) return taken;
    const wasGuestHere = this._guestUsers.includes(user.id);
    if (user.accountType === 'guest') {
      if (!wasGuestHere) this._rememberGuest(user.id);
      return this._guest;
    }
    if (!wasGuestHere && outcome !== 'guest_upgraded' && outcome !== 'registered_created') return user.id;
    const owner = this._guest;
    this._accounts.set(user.id, owner);
    this._guest = newOwner();
    this._guestUsers = [];
    this._store();
    return owner;
  }

  private _rememberGuest(userId: string): void {
    this._guestUsers = [...this._guestUsers, userId].slice(-8);
    this._store();
  }

  private _store(): void {
    const write = () => {
      const { _current: current, _guest: guest, _guestUsers: guestUsers, _accounts: accounts } = this;
      const record = { current, guest, guestUsers, accounts: Object.fromEntries(accounts) };
      return this._preferences.set(recordKey, JSON.stringify(record));
    };
    void insist(write, this._over);
  }
}

function isOwner(value: unknown): value is string {
  return typeof value === 'string' && value !== '';
}

function newOwner(): string {
  return `reader-${crypto.randomUUID()}`;
}
