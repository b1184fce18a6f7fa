export const visitPeriods = ['today', 'week', 'earlier'] as const;

/** Weeks begin on Monday. Counted in days of the calendar: not every one has 24 hours. */
export function visitPeriod(visit: Date, now = new Date()): (typeof visitPeriods)[number] {
  const daysAgo = (days: number) => new Date(now.getFullYear(), now.getMonth(), now.getDate() - days);
  if (visit >= daysAgo(0)) return 'today';
  return visit >= daysAgo((now.getDay() + 6) % 7) ? 'week' : 'earlier';
}
