import { randomBytes, randomUUID } from 'node:crypto';
import type { Identity, Installation } from './accounts.ts';
import { newSecret } from './accounts.ts';

export type Body = Readonly<Record<string, unknown>>;

/** The local service sends no SMS: this is every phone's code. */
export const localSmsCode = '123456';

/** One try to prove an identity, from its opening to the use of its ticket. */
export interface Attempt {
  readonly id: string;
  readonly secret: string;
  readonly state: string | null;
  readonly nonce: string | null;
  readonly expiresAt: Date;
  readonly userId: string;
  /** What the app asked for: provider, purpose, operation and its target. */
  readonly asked: Body;
  codeSentTo?: string;
  verified?: { readonly ticket: string; readonly disposition: string; readonly identity: Identity | undefined };
}

export const inFiveMinutes = () => new Date(Date.now() + 300_000);

export function installationOf(body: Body): Installation {
  const text = (key: string) => String(body[key] ?? '');
  return { installationId: text('installation_id'), name: text('device_name'), platform: text('platform') };
}

/** The attempts under way and the proofs made of them. They last minutes, so a restart may forget them. */
export class Attempts {
  private readonly _open = new Map<unknown, Attempt>();
  private readonly _proofs = new Map<unknown, Attempt>();

  open(userId: string, asked: Body): Attempt {
    const { provider } = asked;
    const attempt = {
      id: randomUUID(),
      secret: newSecret(),
      state: provider === 'wechat' || provider === 'apple' ? newSecret() : null,
      nonce: provider === 'apple' ? randomBytes(32).toString('hex') : null,
      expiresAt: inFiveMinutes(),
      userId,
      asked,
    };
    this._open.set(attempt.id, attempt);
    return attempt;
  }

  find(userId: string, { attempt_id: id, attempt_secret: secret }: Body): Attempt | undefined {
    const attempt = this._open.get(id);
    return holds(attempt, userId) && attempt?.secret === secret ? attempt : undefined;
  }

  /** The verified attempt whose ticket the body shows. A ticket is good once. */
  redeem(userId: string, body: Body, purpose: string): (Attempt & Required<Pick<Attempt, 'verified'>>) | undefined {
    const attempt = this.find(userId, body);
    const verified = attempt?.verified;
    if (!verified || verified.ticket !== body['login_ticket'] || attempt.asked['purpose'] !== purpose) return undefined;
    this._open.delete(attempt.id);
    return { ...attempt, verified };
  }

  makeProof(attempt: Attempt): string {
    const proof = newSecret();
    this._proofs.set(proof, attempt);
    return proof;
  }

  /** What the body's proof was asked for, if that is this operation. A proof is good once. */
  useProof(userId: string, { reauth_proof: proof }: Body, operation: string): Body | undefined {
    const attempt = this._proofs.get(proof);
    if (!holds(attempt, userId) || attempt?.asked['operation'] !== operation) return undefined;
    this._proofs.delete(proof);
    return attempt.asked;
  }
}

function holds(attempt: Attempt | undefined, userId: string): boolean {
  return attempt?.userId === userId && attempt.expiresAt > new Date();
}
