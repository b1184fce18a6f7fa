/*
 * Narrows unknown values, such as the fields of decoded JSON, to the types callers need. The
 * checks report by their result instead of throwing, so a caller decides what a bad field means.
 */
import { parseIsoTime } from '../../common/format/iso_time.ts';
import { isAuthUuid } from './auth_tokens.ts';

export function isUuid(value: unknown): value is string {
  return typeof value === 'string' && isAuthUuid(value);
}

/**
 * Rejects "0" and leading zeros such as "007".
 */
export function isDecimalId(value: unknown): value is string {
  return typeof value === 'string' && /^[1-9][0-9]*$/.test(value);
}

/** A ticket, a proof or the like. */
export function isSecret(value: unknown): value is string {
  return typeof value === 'string' && value.length >= 43 && value.length <= 128;
}

/**
 * NaN and the infinities fail `Number.isInteger`, so the default `most` still admits finite
 * integers only.
 */
export function isIntegerIn(value: unknown, least: number, most = Infinity): value is number {
  return typeof value === 'number' && Number.isInteger(value) && value >= least && value <= most;
}

export function isOneOf<T extends string>(value: unknown, names: readonly T[]): value is T {
  return names.some((name) => name === value);
}

export function timeOf(value: unknown): Date | undefined {
  return typeof value === 'string' ? parseIsoTime(value) : undefined;
}

/**
 * Absent keys don't matter: {} passes.
 */
export function hasOnlyKeys(json: object, keys: readonly string[]): boolean {
  return Object.keys(json).every((key) => keys.includes(key));
}

export function hasDoubles(values: readonly string[]): boolean {
  return new Set(values).size < values.length;
}
