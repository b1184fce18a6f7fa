const two = (value: number) => String(value).padStart(2, '0');

/** The local date as YYYY-MM-DD; empty for no time. */
export function formatDate(time: Date | undefined): string {
  if (!time) return '';
  return `${time.getFullYear()}-${two(time.getMonth() + 1)}-${two(time.getDate())}`;
}

/** The local time of day as HH:MM. */
export function formatClock(time: Date): string {
  return `${two(time.getHours())}:${two(time.getMinutes())}`;
}

/** The local date with a year of four digits, so that the order of the texts is that of the days. */
export function dayKey(time: Date): string {
  return formatDate(time).padStart(10, '0');
}
