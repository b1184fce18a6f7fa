interface Job {
  readonly rank: number;
  /** Answers whether the job is over. */
  step(): boolean;
}

/** Runs long jobs a step at a time. Messages that came meanwhile are answered between two steps. */
export class StepRunner {
  private _jobs: Job[] = [];
  private _working = false;

  /** Jobs of a lower rank go first; those of one rank, in order. */
  run<Event, Value>(
    rank: number,
    steps: Generator<Event, Value>,
    onEvent: (event: Event) => void = () => undefined,
  ): Promise<Value> {
    return new Promise((resolve, reject) => {
      const step = () => {
        try {
          const { done, value } = steps.next();
          if (done) resolve(value);
          else onEvent(value);
          return done === true;
        } catch (error) {
          reject(error);
          return true;
        }
      };
      this._jobs = [...this._jobs, { rank, step }].sort((a, b) => a.rank - b.rank);
      void this._work();
    });
  }

  /** Drops all jobs: what waits for them waits for ever. */
  stop(): void {
    this._jobs = [];
  }

  private async _work(): Promise<void> {
    if (this._working) return;
    this._working = true;
    while (this._jobs.length > 0) {
      await giveWay();
      const [job] = this._jobs;
      if (job?.step()) this._jobs = this._jobs.filter((each) => each !== job);
    }
    this._working = false;
  }
}

/** Waits behind the messages that are there already. A timer would take 4 ms each time: 1.6 s for a long book. */
function giveWay(): Promise<void> {
  return new Promise((resolve) => {
    // A channel a step: Node delivers all that comes through one channel before it looks at others.
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      port1.close();
      resolve();
    };
    port2.postMessage(undefined);
  });
}
