/*
 * Checks single fields of untyped documents and hands them back with a narrower type. Each helper
 * ends in `check`, which throws a `FormatError` at the first field that fails, so callers need no
 * error branches. The list, string and address helpers build on one another, and nothing is
 * trimmed or corrected on the way.
 */
import { FormatError } from '../../common/errors.ts';
import { parseIsoTime } from '../../common/format/iso_time.ts';
import { asObject, type JsonObject } from '../../common/json_values.ts';
import { checkedPublicHttps } from '../../common/public_https.ts';

/**
 * Takes "zh" or "zh-Hans-CN", but not "e" or "en_US".
 */
export const languageTagPattern = /^[a-zA-Z]{2,3}(-[a-zA-Z0-9]{2,8})*$/;

/** One field that fails refuses its whole document. */
export function check(holds: unknown, message: string): asserts holds {
  if (!holds) throw new FormatError(message);
}

/** `max` counts code points; a blank text passes only with `empty`. */
export function checkedString(value: unknown, max: number, { empty = false } = {}): string {
  // A text never has more code points than UTF-16 units, so the spread is needed only when
  // `length` is too great: two emoji of two units each fit a `max` of 2.
  const fits = typeof value === 'string' && (value.length <= max || [...value].length <= max);
  check(fits && (empty || value.trim() !== ''), '资源站字段无效');
  return value;
}

export function checkedStrings(value: unknown, maxItems: number, maxLength: number): string[] {
  return checkedList(value, maxItems, '资源站列表字段无效').map((item) => checkedString(item, maxLength));
}

export function checkedList(value: unknown, max: number, message: string): readonly unknown[] {
  check(Array.isArray(value) && value.length <= max, message);
  return value;
}

export function checkedObject(value: unknown, message: string): JsonObject {
  const object = asObject(value);
  check(object, message);
  return object;
}

export function checkedChoice<const T extends string>(value: unknown, options: readonly T[], message: string): T {
  const chosen = options.find((option) => option === value);
  check(chosen, message);
  return chosen;
}

export function checkedInteger(value: unknown, min: number, max: number, message: string): number {
  // `isInteger` also refuses NaN and the infinities; both bounds are allowed values.
  check(typeof value === 'number' && Number.isInteger(value) && value >= min && value <= max, message);
  return value;
}

export function checkedAddress(value: unknown): string {
  const text = checkedString(value, 2048);
  // Called only to refuse: the address is returned as it was written.
  checkedPublicHttps(text);
  return text;
}

export function checkOptionalTime(value: unknown, message: string): void {
  check(isAbsent(value) || (typeof value === 'string' && parseIsoTime(value)), message);
}

export function isAbsent(value: unknown): value is null | undefined {
  return value === undefined || value === null;
}

export function areDistinct(values: readonly string[]): boolean {
  return new Set(values).size === values.length;
}
