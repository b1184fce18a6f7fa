import type { Offset } from '../../../../common/geometry.ts';

/** What a finger did longer ago says nothing of how it leaves. */
const horizon = 80;
/** A finger that has not moved for so long has stopped. */
const rest = 40;

interface Sample {
  readonly position: Offset;
  readonly time: number;
}

/** Tells how fast a finger moves. Times are in milliseconds. */
export class VelocityTracker {
  private _samples: readonly Sample[] = [];

  add(position: Offset, time: number): void {
    this._samples = [...this._samples.filter((sample) => time - sample.time <= horizon), { position, time }];
  }

  /** In pixels a second. */
  at(time: number): Offset {
    const first = this._samples[0];
    const last = this._samples.at(-1);
    if (!first || !last || time - last.time > rest || last.time <= first.time) return { x: 0, y: 0 };
    const seconds = (last.time - first.time) / 1000;
    return { x: (last.position.x - first.position.x) / seconds, y: (last.position.y - first.position.y) / seconds };
  }
}
