import { EventStream } from '../../common/async/event_stream.ts';

/** One request and everybody who reads its events. Who joins late gets the earlier events first. */
export class SharedRequest<T> {
  private readonly _events: T[] = [];
  private readonly _readers = new Set<EventStream<T>>();
  private readonly _giveUp = new AbortController();

  constructor(
    start: (signal: AbortSignal) => AsyncIterable<T>,
    private readonly _onEnd: () => void,
  ) {
    void this._run(start(this._giveUp.signal));
  }

  join(reader: EventStream<T>): void {
    for (const event of this._events) reader.add(event);
    this._readers.add(reader);
  }

  /** The request ends with its last reader. */
  leave(reader: EventStream<T>): void {
    if (this._readers.delete(reader) && this._readers.size === 0) this.cancel();
  }

  cancel(): void {
    this._giveUp.abort();
    this._end();
  }

  private async _run(events: AsyncIterable<T>): Promise<void> {
    for await (const event of events) {
      this._events.push(event);
      for (const reader of this._readers) reader.add(event);
    }
    this._end();
  }

  private _end(): void {
    this._onEnd();
    for (const reader of this._readers) reader.end();
    this._readers.clear();
  }
}

/** A reader's own stream: the request begins or is joined with the first read, and is left when reading ends. */
export class LazyEvents<T> extends EventStream<T> {
  private _request: SharedRequest<T> | undefined;

  constructor(private readonly _open: () => SharedRequest<T>) {
    super();
  }

  override next(): Promise<IteratorResult<T, undefined>> {
    if (!this._request && !this.ended) {
      this._request = this._open();
      this._request.join(this);
    }
    return super.next();
  }

  override cancel(): void {
    super.cancel();
    this._request?.leave(this);
  }
}
