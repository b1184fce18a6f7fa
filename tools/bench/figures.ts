import { availableParallelism, loadavg } from 'node:os';

/** A phone beside this machine. */
export const slowdown = 4;

/** Prints a figure beside the bar that it must not pass. */
export function report(name: string, value: number, bar: number, unit = 'ms'): void {
  const shown = (figure: number) => `${Number(figure.toPrecision(3))} ${unit}`;
  console.log(`${name.padEnd(84)}${shown(value).padStart(10)}   bar ${shown(bar)}${value <= bar ? '' : '  (missed)'}`);
}

/** A busy machine only adds to a time, so the least of many rounds comes nearest to the truth. */
export function reportRatio(name: string, times: readonly number[], reference: readonly number[], bar: number): void {
  report(name, Math.min(...times) / Math.min(...reference), bar, '×');
  console.log(`  ${spreadOf(times)} against ${spreadOf(reference)}`);
}

function spreadOf(times: readonly number[]): string {
  return `${Math.min(...times).toFixed(0)} to ${Math.max(...times).toFixed(0)} ms`;
}

export function reportLoad(): void {
  const load = loadavg()[0]! / availableParallelism();
  if (load > 0.8) console.log(`The machine was busy (${load.toFixed(1)} programs a core): all of this took longer.`);
}

export function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[values.length >> 1]!;
}

export async function medianOf(measure: () => Promise<number>, rounds = 5): Promise<number> {
  const values = [];
  for (let i = 0; i < rounds; i++) values.push(await measure());
  return median(values);
}
