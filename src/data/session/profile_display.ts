import type { MeProfile } from './user_profile.ts';

// Every device must give an account the same handle and the same picture: the sums below can never change.
const handleLetters = 'abcdefghjkmnpqrstuvwxyz23456789';
const avatarCount = 12;

export function resolveProfileDisplayName(userId: string, nickname?: string, vunaId?: string): string {
  return nickname?.trim() || vunaId?.trim() || generateVunaHandle(userId);
}

/** Pages that can meet a guest choose their own words for one. */
export function resolveUserDisplayName({ id, accountType, nickname, profile }: MeProfile): string {
  if (accountType === 'guest') return '点击登录';
  return resolveProfileDisplayName(id, profile.nickname ?? nickname, profile.vunaId);
}

/** The name of an account that has chosen none. */
export function generateVunaHandle(userId: string): string {
  const units = codeUnits(userId);
  if (units.length === 0) return 'vuna_reader';
  const first = units.reduce((sum, unit) => Math.imul(sum ^ unit, 16777619), 0x811c9dc5);
  const second = units.reduce((sum, unit) => Math.imul(sum + unit, 0x85ebca6b), 0x9e3779b9);
  const upper = BigInt(Math.imul(first ^ (first >>> 16), 0x7feb352d) >>> 0);
  const lower = BigInt(Math.imul(second ^ (second >>> 13), 0xc2b2ae35) >>> 0);
  let seed = BigInt.asIntN(64, (upper << 32n) | lower);
  let handle = 'vuna_';
  for (let place = 0n; place < 8n; place++) {
    const sum = BigInt.asIntN(64, (seed < 0n ? -seed : seed) + 7n * place);
    handle += handleLetters[Number(((sum % 31n) + 31n) % 31n)];
    seed = (seed >> 5n) ^ (upper + 31n * place);
  }
  return handle;
}

export function defaultAvatarIndex(userId = ''): number {
  const units = codeUnits(userId);
  if (units.length === 0) return 0;
  return units.reduce((sum, unit) => (sum * 33 + unit) >>> 0, 5381) % avatarCount;
}

export function defaultAvatarAsset(userId?: string): string {
  return `assets/avatars/avatar-${defaultAvatarIndex(userId)}.svg`;
}

function codeUnits(userId: string): number[] {
  // `trim` leaves U+0085, which Unicode counts as white space.
  const trimmed = userId.replace(/^[\s\u0085]+|[\s\u0085]+$/g, '');
  return trimmed.split('').map((unit) => unit.charCodeAt(0));
}
