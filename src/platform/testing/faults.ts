/** `fail`: one write is refused, later ones work. `stop`: the app ends before it; that write and all later ones are lost. */
export type FaultKind = 'fail' | 'stop';

/** Counts the writes of a fake device and strikes at a chosen one, counted from 1. */
export class Faults {
  private _steps = 0;
  private _struck = false;

  constructor(
    private readonly _kind: FaultKind = 'fail',
    private readonly _at = 0,
  ) {}

  get steps(): number {
    return this._steps;
  }

  get struck(): boolean {
    return this._struck;
  }

  readonly step = (change: string): void => {
    this._steps++;
    const strikes = this._steps === this._at || (this._kind === 'stop' && this._struck);
    if (!strikes) return;
    this._struck = true;
    throw new Error(`Test fault (${this._kind}) at step ${this._steps}: ${change}`);
  };
}

/**
 * Runs a whole attempt, checks included, once for every write that it makes, with the fault at that write;
 * the last run has none.
 */
export async function atEveryStep(kind: FaultKind, attempt: (faults: Faults) => Promise<void>): Promise<void> {
  for (let at = 1; ; at++) {
    const faults = new Faults(kind, at);
    try {
      await attempt(faults);
    } catch (error) {
      throw new Error(`With "${kind}" at step ${at}: ${error instanceof Error ? error.message : String(error)}`, {
        cause: error,
      });
    }
    if (!faults.struck) return;
  }
}
