import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';

/** What the local service remembers between requests: in memory, and in a file when it is given one. */
export class ServiceState {
  private readonly _areas: Record<string, object>;

  constructor(private readonly _file?: string) {
    this._areas = _file === undefined ? {} : readState(_file);
  }

  /** The records of one area, plain JSON that its calls change in place. */
  area<T extends object>(name: string, initial: () => T): T {
    return (this._areas[name] ??= initial()) as T;
  }

  /** An id that nothing else has, beyond what a number holds exactly, as the service's may be. */
  nextId(): string {
    const ids = this.area('ids', () => ({ last: 0 }));
    return `90071992547410${String(++ids.last).padStart(5, '0')}`;
  }

  save(): void {
    if (this._file === undefined) return;
    mkdirSync(dirname(this._file), { recursive: true });
    writeFileSync(`${this._file}.new`, JSON.stringify(this._areas));
    renameSync(`${this._file}.new`, this._file);
  }
}

function readState(file: string): Record<string, object> {
  try {
    return JSON.parse(readFileSync(file, 'utf8')) as Record<string, object>;
  } catch {
    return {};
  }
}
