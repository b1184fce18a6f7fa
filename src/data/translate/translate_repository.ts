/*
 * Sends a text to the service and turns the streamed answer into events for its readers.
 * `translate` and `analyze` differ in their `Task` and both go through `_stream`, which hands out
 * a lazy stream; its first read joins a running request with the same key or starts one. `_events`
 * then sends the request, parses the answer and maps a failure to a final error event. The map of
 * running requests is the shared state, and an entry leaves it when its request ends.
 */
import { debugLog, describeError } from '../../common/debug_log.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { asObject, textForm } from '../../common/json_values.ts';
import { ApiException } from '../api/api_exception.ts';
import { HttpClient } from '../api/http_client.ts';
import type { HttpResponse } from '../api/http_response.ts';
import { readServerSentEvents } from '../api/server_sent_events.ts';
import { serviceCode } from '../api/service_code.ts';
import { decodeServiceJson, readRefusal, readServiceData } from '../api/service_reply.ts';
import { TransportError } from '../api/transport_error.ts';
import type { SessionManager } from '../session/session_manager.ts';
import { bearer } from '../session/session_manager.ts';
import { LazyEvents, SharedRequest } from './shared_request.ts';
import type {
  AnalyzeEvent,
  AnalyzeRequest,
  TranslateDelta,
  TranslateError,
  TranslateEvent,
  TranslateRequest,
} from './translate_events.ts';
import { readAnalyzeDone, readTranslateDone } from './translate_events.ts';
import { TranslationPause } from './translation_pause.ts';

/** What differs between a translation and an analysis. */
interface Task<Done> {
  readonly path: string;
  /**
   * Shown when a failure is neither a lost connection nor a refusal with a message of its own.
   */
  readonly unavailable: string;
  readonly readDone: (json: JsonObject) => Done;
}

const translation = { path: 'translate', unavailable: '翻译服务不可用', readDone: readTranslateDone };
const analysis = { path: 'analyze', unavailable: '分析服务不可用', readDone: readAnalyzeDone };

/** Longer than a whole paragraph takes, and longer than the service ever pauses on the way. */
const limits = { timeout: 120_000, silence: 20_000 };

/**
 * Translates and analyses texts; the results arrive piece by piece. A stream ends with one last event, an error
 * included, and never throws. Leaving it (`return`, `cancel` or the end of the loop) ends its request.
 */
export class HttpTranslateRepository {
  /** Requests by what they ask for and whose they are, so that equal ones share one answer. */
  private readonly _running = new Map<string, SharedRequest<unknown>>();

  /**
   * `dispose` closes this client, even one that was passed in, so don't hand over a client that
   * must outlive the repository.
   */
  constructor(
    private readonly _session: SessionManager,
    private readonly _client = new HttpClient(),
  ) {}

  translate({ granularity, ...request }: TranslateRequest): LazyEvents<TranslateEvent> {
    return this._stream(translation, { granularity, ...requestJson(request) });
  }

  analyze(request: AnalyzeRequest): LazyEvents<AnalyzeEvent> {
    return this._stream(analysis, requestJson(request));
  }

  /** Ends every stream; their readers get no further event. */
  dispose(): void {
    // Cancelling removes the request from the map, so the loop runs over a copy.
    for (const request of [...this._running.values()]) request.cancel();
    this._client.close();
  }

  private _stream<Done>(task: Task<Done>, request: JsonObject): LazyEvents<TranslateDelta | Done | TranslateError> {
    // Equal requests must give the same text here, as it becomes part of the key. `requestJson`
    // fixes the order of the fields, and `JSON.stringify` leaves out undefined ones, so a missing
    // `bookId` equals an undefined one.
    const body = JSON.stringify(request);
    return new LazyEvents(() => {
      // Computed at the first read, not when the stream is handed out. The epoch keeps readers
      // from joining an answer that was begun under another one.
      const key = `${this._session.epoch} ${task.path} ${body}`;
      type Shared = SharedRequest<TranslateDelta | Done | TranslateError>;
      const running = this._running.get(key) as Shared | undefined;
      if (running) return running;
      const start = (signal: AbortSignal) => this._events(task, body, signal);
      const shared: Shared = new SharedRequest(start, () => {
        // A cancelled request reports its end twice: at once, and again when its generator
        // finishes. By then the key may belong to a newer request, which must stay.
        if (this._running.get(key) === shared) this._running.delete(key);
      });
      this._running.set(key, shared);
      return shared;
    });
  }

  private async *_events<Done>(
    task: Task<Done>,
    body: string,
    signal: AbortSignal,
  ): AsyncGenerator<TranslateDelta | Done | TranslateError, void, undefined> {
    try {
      const response = await this._send(task.path, body, signal);
      // Checked before each event below, so an answer that outlives its session ends as an error
      // instead of reaching the reader.
      const scope = this._session.scope;
      for await (const { event, data } of readServerSentEvents(response.chunks())) {
        scope.check(this._session);
        const json = asObject(decodeServiceJson(data)) ?? {};
        // Events with other names are passed over. `done` returns, so whatever follows it is not
        // read.
        if (event === 'delta') yield { kind: 'delta', text: textForm(json['text']) };
        else if (event === 'error') throw readRefusal(json, response);
        else if (event === 'done') return yield task.readDone(json);
      }
      // Reached when the body closes without `done` or `error`; the `catch` turns it into the
      // task's "unavailable" message.
      throw new Error('The answer ended before it was complete.');
    } catch (error) {
      // After an abort the readers have already been let go, so the generator ends silently.
      if (!signal.aborted) yield errorEvent(error, task.unavailable);
    }
  }

  private async _send(path: string, body: string, signal: AbortSignal): Promise<HttpResponse> {
    const url = `${this._session.origin}/api/app/v1/${path}`;
    const response = await this._session.authenticatedSend(this._client, (token) => ({
      method: 'POST',
      url,
      headers: { ...bearer(token), 'Content-Type': 'application/json', Accept: 'text/event-stream' },
      body,
      signal,
      ...limits,
    }));
    // Compared by its beginning, since a charset may follow the type.
    const streamed = response.headers.get('content-type')?.startsWith('text/event-stream');
    // A reply that isn't an event stream is left to `readServiceData`, whose exception becomes the
    // error event: a gateway's HTML page with status 502 ends with code 502.
    if (response.status !== 200 || !streamed) await readServiceData(response);
    return response;
  }
}

function requestJson(request: AnalyzeRequest): JsonObject {
  return {
    text: request.text,
    context_prev: request.contextPrev,
    source_lang: request.sourceLang,
    target_lang: request.targetLang,
    book_id: request.bookId,
  };
}

function errorEvent(error: unknown, unavailable: string): TranslateError {
  const network = error instanceof TransportError;
  const refusal = error instanceof ApiException ? error : undefined;
  // Lost connections and refusals are ordinary; just the unexpected is logged, because its event
  // carries no cause.
  if (!network && !refusal) debugLog(`${unavailable}: ${describeError(error)}`);
  return {
    kind: 'error',
    message: network ? '网络不可用，请稍后重试' : (refusal?.message ?? unavailable),
    network,
    code: refusal?.code,
    retryAfterSeconds: refusal?.retryAfterSeconds,
    pause: refusal?.code === serviceCode.translationPaused ? TranslationPause.fromJson(refusal.details) : undefined,
    reason: refusal?.reason,
  };
}
