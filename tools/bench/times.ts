/** Repeated measurements, by what was measured. */
export class Times {
  private readonly _times = new Map<string, readonly number[]>();

  add(name: string, time: number): void {
    this._times.set(name, [...(this._times.get(name) ?? []), time]);
  }

  /** The slowest of the quickest quarter: whatever else the machine does only adds to a time. */
  quick(name: string): number {
    const times = this._times.get(name)!;
    return times.toSorted((a, b) => a - b)[times.length >> 2]!;
  }
}
