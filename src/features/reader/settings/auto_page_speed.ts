/** The panel shows the same labels in both languages; screen readers tell the English ones. */
export const autoPageSpeedStops = [
  { speed: 0.5, label: '慢', english: 'Slow' },
  { speed: 1, label: '1.0', english: '1.0' },
  { speed: 1.5, label: '1.5', english: '1.5' },
  { speed: 2, label: '2.0', english: '2.0' },
  { speed: 3, label: '快', english: 'Fast' },
] as const;

/** The slower stop wins a tie. */
export function nearestAutoPageSpeedStop(speed: number): number {
  return autoPageSpeedStops
    .map((stop) => stop.speed)
    .reduce((best, stop) => (Math.abs(speed - stop) < Math.abs(speed - best) ? stop : best));
}
