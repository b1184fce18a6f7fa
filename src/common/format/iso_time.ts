const isoTime =
  /^(\d{4})-(\d\d)-(\d\d)(?:[T ](\d\d):(\d\d)(?::(\d\d)(?:[.,](\d{1,9}))?)?(?:(Z)|([+-])(\d\d):?(\d\d)?)?)?$/i;
/** As `toISOString` writes it. */
const storedTime = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/;

/**
 * The moment that an ISO 8601 text names; undefined for any other text, also for "7 March" and 31 February.
 * Without an offset, and without a time of day, the text means local time (the language's own parser takes
 * a lone date as UTC).
 */
export function parseIsoTime(text: string): Date | undefined {
  // Years of records hold these by the ten thousand. The language's parser would roll 31 February on into March.
  const stored = storedTime.test(text) ? new Date(text) : undefined;
  if (stored?.getUTCDate() === Number(text.slice(8, 10))) return stored;

  const match = isoTime.exec(text.trim());
  if (!match) return undefined;
  const [year = 0, month = 0, day = 0, hour = 0, minute = 0, second = 0] = match
    .slice(1, 7)
    .map((part) => Number(part ?? 0));
  const milliseconds = Number((match[7] ?? '').padEnd(3, '0').slice(0, 3));

  const time = new Date(0);
  time.setUTCFullYear(year, month - 1, day);
  const isInCalendar = time.getUTCMonth() === month - 1;
  if (!isInCalendar || hour > 23 || minute > 59 || second > 59) return undefined;
  if (!match[8] && !match[9]) {
    time.setFullYear(year, month - 1, day);
    time.setHours(hour, minute, second, milliseconds);
    return time;
  }
  time.setUTCHours(hour, minute, second, milliseconds);
  const offset = (Number(match[10] ?? 0) * 60 + Number(match[11] ?? 0)) * 60_000;
  return new Date(time.getTime() - (match[9] === '-' ? -offset : offset));
}
