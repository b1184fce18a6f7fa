/*
 * Runs `HttpTranslateRepository` against the service in memory and checks the events its readers
 * see. Most tests first call `service.disturb` to swap the coming reply for a hand-made event
 * stream, then read the repository's stream to its end or leave it early. The service's log tells
 * how many requests really went out, and a spy on a stream's `cancel` tells when an answer was
 * given up.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { listen } from '../../../service/node_http.ts';
import { failed } from '../../../service/replies.ts';
import { lost, replaced } from '../../../service/trouble.ts';
import { HttpClient } from '../api/http_client.ts';
import { ServiceConnection } from '../testing/service_connection.ts';
import type { AnalyzeEvent, TranslateEvent, TranslateRequest } from './translate_events.ts';
import { HttpTranslateRepository } from './translate_repository.ts';

const path = '/api/app/v1/translate';
const word: TranslateRequest = {
  granularity: 'word',
  text: 'prince',
  contextPrev: 'The happy prince.',
  sourceLang: 'en',
  targetLang: 'zh',
};

beforeEach(() => void vi.spyOn(console, 'debug').mockImplementation(() => {}));
// One test installs fake timers; undoing it here also works when that test fails halfway.
afterEach(() => void vi.useRealTimers());

/**
 * `requests` is a function because the log grows: it counts at the moment of the call.
 */
function connect() {
  const connection = new ServiceConnection();
  const { service, session, client } = connection;
  const repository = new HttpTranslateRepository(session, client);
  const requests = () => service.log.filter((request) => request.path === path).length;
  return { ...connection, repository, requests };
}

function eventStream(body: BodyInit | null): Response {
  return new Response(body, { headers: { 'content-type': 'text/event-stream' } });
}

/** A reply that sends the given text, then nothing more until it is given up. */
function unfinished(text: string) {
  // The stream calls this when its consumer gives it up. As `start` never closes the stream, a
  // read after the first text stays pending until then.
  const cancel = vi.fn();
  const start = (controller: ReadableStreamDefaultController) => controller.enqueue(new TextEncoder().encode(text));
  return { trouble: replaced(() => eventStream(new ReadableStream({ start, cancel }))), cancel };
}

async function read<T>(events: AsyncIterable<T>): Promise<T[]> {
  const all: T[] = [];
  for await (const event of events) all.push(event);
  return all;
}

test('a translation arrives piece by piece and ends whole, a word’s with its examples', async () => {
  const { repository } = connect();
  const sentence = { ...word, granularity: 'sentence', text: 'A happy prince.' } as const;
  const events = await read<TranslateEvent>(repository.translate(sentence));
  const text = '逐词：快乐的 王子.';
  // `pop` takes the final event away, so what remains must be deltas. Another kind would put the
  // word "false" into the joined text and fail the comparison below.
  expect(events.pop()).toMatchObject({ kind: 'done', text });
  expect(events.length).toBeGreaterThan(1);
  expect(events.map((event) => event.kind === 'delta' && event.text).join('')).toBe(text);

  const example = { source: expect.stringContaining('prince'), translation: expect.stringContaining('王子') };
  expect((await read<TranslateEvent>(repository.translate(word))).pop()).toMatchObject({
    kind: 'done',
    text: '王子',
    detail: { examples: expect.arrayContaining([example]) },
  });
});

test('an answer cut at any byte gives whole pieces and one last event', async () => {
  const { repository, service } = connect();
  // Mixes what the event stream format allows: three kinds of line ending, a comment line, a
  // missing space after the colon, and data spread over two lines, which are joined by a line
  // break and still form valid JSON.
  const text =
    'event: delta\r\ndata: {"text":"王"}\r\n\r\n: still here\n\nevent:delta\ndata: {"text":\ndata: "子"}\n\nevent: done\rdata: {"text":"王子"}\r\r';
  // Cut as bytes, not characters: each Chinese character takes three bytes in UTF-8, so some cuts
  // fall inside one.
  const bytes = new TextEncoder().encode(text);
  // The bound is inclusive, so the last round sends the whole answer and is the one that may end
  // with `done`.
  for (let cut = 0; cut <= bytes.length; cut++) {
    // `slice` drops the fraction of an index, so both parts agree on the border: a cut at 5 gives
    // bytes 0 to 1 and 2 to 4.
    const parts = [bytes.slice(0, cut / 2), bytes.slice(cut / 2, cut)];
    const start = (controller: ReadableStreamDefaultController) => {
      // For a cut at 0 both parts are empty, and the body closes without having sent a chunk.
      for (const part of parts) if (part.length > 0) controller.enqueue(part);
      controller.close();
    };
    service.disturb(
      path,
      replaced(() => eventStream(new ReadableStream({ start }))),
    );
    const events = await read<TranslateEvent>(repository.translate(word));
    const pieces = events.slice(0, -1).map((event) => event.kind === 'delta' && event.text);
    expect(['', '王', '王子']).toContain(pieces.join(''));
    // Even one missing byte makes it an error: the final `\r` forms the blank line that completes
    // the `done` event.
    const last =
      cut === bytes.length ? { kind: 'done', text: '王子' } : { kind: 'error', network: false, code: undefined };
    expect(events.at(-1), `cut at byte ${cut}`).toMatchObject(last);
  }
});

/**
 * The service's time lies before the end of the pause, so it hasn't expired. 00:05 UTC plus eight
 * hours is the 08:05 expected in the message.
 */
const pause = {
  restriction: { id: 7, resume_at: '2026-03-07T00:05:00Z' },
  server_time: '2026-03-06T12:00:00Z',
  appeal_allowed: true,
};

test.each([
  ['no connection', lost, { network: true, message: '网络不可用，请稍后重试', code: undefined }],
  ['no body', replaced(() => eventStream(null)), { network: false, message: '翻译服务不可用', code: undefined }],
  ['the page of a gateway', replaced(() => new Response('<html>', { status: 502 })), { network: false, code: 502 }],
  [
    'too many requests',
    replaced(() => failed(429, 42901, '请求过于频繁', { data: { retry_after: 30, reason: 'burst' } })),
    { network: false, code: 42901, retryAfterSeconds: 30, reason: 'burst' },
  ],
  [
    'a refusal on the way',
    replaced(() =>
      eventStream('event: error\ndata: {"code":50301,"message":"暂不可用"}\n\nevent: delta\ndata: {}\n\n'),
    ),
    { network: false, code: 50301, message: '暂不可用' },
  ],
])('%s is told as one event', async (_, trouble, expected) => {
  const { repository, service } = connect();
  service.disturb(path, trouble);
  // Matching against an array also compares its length, so exactly one event may come. In the last
  // case this proves that the delta after the refusal isn't delivered.
  expect(await read(repository.translate(word))).toMatchObject([{ kind: 'error', ...expected }]);
});

test('a pause tells when it ends, in the time of the service', async () => {
  const { repository, service } = connect();
  service.disturb(
    path,
    replaced(() => failed(429, 42902, '暂停', { data: pause })),
    2,
  );
  const [event] = await read<TranslateEvent>(repository.translate(word));
  const told = event?.kind === 'error' ? event.pause : undefined;
  expect([told?.restriction.id, told?.appealAllowed, told?.expired]).toEqual(['7', true, false]);
  expect(told?.localizedMessage(false)).toBe('翻译用量异常，在 2026-03-07 08:05 之后恢复（北京时间）');
});

// Each row gives the time between signs of life and the limit that should strike. With 500 s
// between them, the 20 s of silence run out first; with 5 s the silence limit is never reached,
// and the 120 s for the whole answer end it.
test.each([
  ['falls silent', 500_000, 20_000],
  ['goes on for ever', 5_000, 120_000],
])('an answer that %s ends as a lost connection', async (_, interval, limit) => {
  const { repository, service, session } = connect();
  // Restored before the clock is replaced, so this takes none of the time counted below.
  await session.restore();
  vi.useFakeTimers();
  const cancel = vi.fn();
  const start = (controller: ReadableStreamDefaultController) => {
    const send = () => {
      // A comment line is no event for the reader but does break the silence. Once the stream is
      // cancelled, `enqueue` would throw, hence the check.
      if (cancel.mock.calls.length === 0) controller.enqueue(new TextEncoder().encode(': still thinking\n\n'));
      setTimeout(send, interval);
    };
    send();
  };
  service.disturb(
    path,
    replaced(() => eventStream(new ReadableStream({ start, cancel }))),
  );
  // Not awaited yet: the stream can end only after the clock has been moved on.
  const events = read(repository.translate(word));
  // One millisecond before the limit the answer must still be running; the next one ends it.
  await vi.advanceTimersByTimeAsync(limit - 1);
  expect(cancel).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(await events).toMatchObject([{ kind: 'error', network: true }]);
  expect(cancel).toHaveBeenCalledOnce();
});

test('equal requests share one answer, which ends with its last reader', async () => {
  const { repository, service, session, requests } = connect();
  await session.restore();
  const { trouble, cancel } = unfinished('event: delta\ndata: {"text":"王"}\n\n');
  service.disturb(path, trouble);
  const first = repository.translate(word);
  // The request goes out with this first read, not with `translate`.
  await first.next();
  // A copy, to show that requests are equal by content and not by identity.
  const second = repository.translate({ ...word });
  expect(await second.next()).toMatchObject({ value: { text: '王' } });
  expect(requests()).toBe(1);

  // This read is pending when its stream is cancelled and must still settle, or a waiting loop
  // would hang.
  const waiting = second.next();
  first.cancel();
  expect(cancel).not.toHaveBeenCalled();
  second.cancel();
  expect(await waiting).toEqual({ done: true, value: undefined });
  await vi.waitFor(() => expect(cancel).toHaveBeenCalled());

  // The ended request is no longer shared, so the same text is asked for anew.
  expect((await read(repository.translate(word))).at(-1)).toMatchObject({ kind: 'done' });
  expect(requests()).toBe(2);
});

test('over a real connection, the service sees its reader leave', async () => {
  const { service, device } = connect();
  const { trouble, cancel } = unfinished('event: delta\ndata: {"text":"王"}\n\n');
  service.disturb(path, trouble);
  const { origin, close } = await listen(service);
  // The given origin and client replace the defaults, so this session talks to the listening
  // server instead of a service in memory. The device is the same one.
  const { session } = new ServiceConnection({ device, origin, client: new HttpClient() });
  const repository = new HttpTranslateRepository(session);
  // Breaking out of the loop is the whole act of leaving; nothing here calls `cancel`.
  for await (const event of repository.translate(word)) {
    expect(event).toEqual({ kind: 'delta', text: '王' });
    break;
  }
  await vi.waitFor(() => expect(cancel).toHaveBeenCalled(), { timeout: 5000 });
  repository.dispose();
  await close();
});

test('an answer for an account that is gone ends as a changed session', async () => {
  const { repository, service, session } = connect();
  // Does nothing until the reply's stream is created, when `start` puts the real sender here.
  let send: (text: string) => void = () => {};
  const start = (controller: ReadableStreamDefaultController) =>
    void (send = (text) => controller.enqueue(new TextEncoder().encode(text)));
  service.disturb(
    path,
    replaced(() => eventStream(new ReadableStream({ start }))),
  );
  const events = repository.translate(word);
  const next = events.next();
  // The request must have reached the service before the account is revoked, otherwise it would be
  // refused at once and not in the middle of its answer.
  await vi.waitFor(() => expect(service.log.some((request) => request.path === path)).toBe(true));
  service.accounts.revoke(session.scope.userId!);
  // Another text can't join the running request, so it goes out by itself and meets the revoked
  // account. The first answer's delta, sent afterwards, must then come out as an error.
  await read(repository.translate({ ...word, text: 'another' }));
  send('event: delta\ndata: {"text":"王"}\n\n');
  expect(await next).toMatchObject({ value: { kind: 'error', code: 40101, network: false } });
});

test('an analysis skips what it can’t read and keeps three notes', async () => {
  const { repository, service } = connect();
  // Holds one flaw per rule: a translation that is no text, an empty form note, a token without a
  // surface, one with nothing else, and notes that are blank, no text or too many.
  const done = {
    translation: 7,
    tokens: [
      { surface: 'went', lemma: 'go', pos: 'v.', gloss: '去', form_note: '' },
      { lemma: 'x' },
      { surface: 'home' },
    ],
    grammar_notes: ['a', '', 'b', 3, 'c', 'd'],
  };
  service.disturb(
    '/api/app/v1/analyze',
    replaced(() => eventStream(`event: done\ndata: ${JSON.stringify(done)}\n\n`)),
  );
  const request = { text: 'went home', sourceLang: 'en', targetLang: 'zh' };
  expect(await read<AnalyzeEvent>(repository.analyze(request))).toEqual([
    {
      kind: 'analyzed',
      translation: '',
      tokens: [
        { surface: 'went', lemma: 'go', pos: 'v.', gloss: '去', formNote: undefined },
        { surface: 'home', lemma: 'home', pos: '', gloss: '', formNote: undefined },
      ],
      grammarNotes: ['a', 'b', 'c'],
    },
  ]);
});
