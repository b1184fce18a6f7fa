/** A time such as "2h 5m", in whole seconds, minutes or hours and minutes. */
export function formatReadingDuration(seconds: number, { english = false } = {}): string {
  const minutes = Math.floor(seconds / 60);
  const hours = Math.floor(minutes / 60);
  if (minutes === 0) return `${seconds}${english ? 's' : '秒'}`;
  if (hours === 0) return `${minutes}${english ? 'm' : '分钟'}`;
  return english ? `${hours}h ${minutes % 60}m` : `${hours}小时${minutes % 60}分钟`;
}

/** The same where there is little room: "1.5h". */
export function formatReadingDurationCompact(seconds: number, english: boolean): string {
  if (seconds < 3600) return formatReadingDuration(seconds, { english });
  const hours = seconds / 3600;
  return `${hours >= 100 ? Math.round(hours) : Math.round(hours * 10) / 10}${english ? 'h' : '小时'}`;
}
