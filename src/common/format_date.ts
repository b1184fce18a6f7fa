/** The local date as YYYY-MM-DD; empty for no time. */
export function formatDate(time: Date | undefined): string {
  if (!time) return '';
  const two = (value: number) => String(value).padStart(2, '0');
  return `${time.getFullYear()}-${two(time.getMonth() + 1)}-${two(time.getDate())}`;
}
