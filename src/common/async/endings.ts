import type { ChangeNotifier } from '../change_notifier.ts';
import { debugLog, describeError } from '../debug_log.ts';

/** What was made one after the other, to be ended in reverse. `DisposableStack` is missing in older browsers. */
export class Endings {
  private readonly _endings: (() => void)[] = [];

  /** Hands the thing back, so that it gets its ending in the line that makes it. */
  own<T extends { dispose(): void }>(thing: T): T {
    this.add(() => thing.dispose());
    return thing;
  }

  add(ending: () => void): void {
    this._endings.push(ending);
  }

  /** Listens from now on, until the end. */
  listen(notifier: Pick<ChangeNotifier, 'addListener' | 'removeListener'>, listener: () => void): void {
    notifier.addListener(listener);
    this.add(() => notifier.removeListener(listener));
  }

  /** One that fails doesn't keep the others from ending. */
  dispose(): void {
    for (const end of this._endings.splice(0).reverse()) {
      try {
        end();
      } catch (error) {
        debugLog(`Something did not end well: ${describeError(error)}`);
      }
    }
  }
}
