import { expect, onTestFinished, test, vi } from 'vitest';
import { failed, succeeded } from '../../../service/replies.ts';
import { ConnectionLost, lost, replaced, unanswered } from '../../../service/trouble.ts';
import { SessionChangedException } from '../api/api_exception.ts';
import { TransportError } from '../api/transport_error.ts';
import { ServiceConnection } from '../testing/service_connection.ts';
import { HttpVocabRepository } from './http_vocab_repository.ts';
import { VocabDraft } from './vocab_draft.ts';
import { VocabEntry } from './vocab_entry.ts';
import { VocabQueuedException } from './vocab_repository.ts';

vi.spyOn(console, 'debug').mockImplementation(() => {});

const path = '/api/app/v1/vocab';

function open() {
  const connection = new ServiceConnection({ readerBootstrap: false });
  const { session, device, client, service } = connection;
  const words = new HttpVocabRepository(session, device, client);
  const queue = async (...surfaces: string[]) => {
    for (const surface of surfaces) {
      service.disturb(path, lost);
      await expect(words.add(word(surface))).rejects.toThrow(VocabQueuedException);
    }
  };
  return { ...connection, words, queue };
}

const word = (surface: string, gloss = '') => new VocabDraft({ surface, gloss });
const surfaces = async (words: HttpVocabRepository) => (await words.list(100)).map(({ surface }) => surface).join(' ');

test('what can’t be sent now waits, one draft for a text, and arrives in its order', async () => {
  const { words, service, queue } = open();
  await words.add(word('here'));
  await queue('one', 'two', 'one');
  expect([await words.pendingCount(), await surfaces(words)]).toEqual([2, 'here']);
  service.clearLog();
  expect(await Promise.all([words.flushPending(), words.flushPending()])).toEqual([2, 2]);
  expect(service.log.filter(({ method }) => method === 'POST')).toHaveLength(2);
  expect([await words.pendingCount(), await surfaces(words)]).toEqual([0, 'one two here']);
});

test('what waits is tried again by itself, until it has arrived', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const { words, service, queue } = open();
  await queue('one', 'two');
  service.disturb(path, lost, 2);
  await vi.waitFor(async () => {
    await vi.advanceTimersByTimeAsync(5000);
    expect(await words.pendingCount()).toBe(0);
  });
  expect(await surfaces(words)).toBe('two one');
});

test('a service that asks for fewer requests is left in peace for a while', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const { words, service, queue } = open();
  await queue('one');
  service.disturb(
    path,
    replaced(() => failed(429, 42900, '请求过于频繁')),
  );
  const flush = vi.spyOn(words, 'flushPending');
  const runsAfter = async (time: number) => {
    await vi.advanceTimersByTimeAsync(time);
    await flush.mock.results.at(-1)?.value;
    return flush.mock.calls.length;
  };
  expect([await runsAfter(5000), await runsAfter(60_000), await runsAfter(60_000)]).toEqual([1, 1, 2]);
  expect(await surfaces(words)).toBe('one');
});

test('a draft that arrived after all doesn’t come back over a later one', async () => {
  const { words, service, queue } = open();
  service.disturb(path, unanswered);
  await expect(words.add(word('bank', 'money'))).rejects.toThrow(VocabQueuedException);
  await queue('other');
  await words.add(word('bank', 'river'));
  expect(await words.flushPending()).toBe(1);
  expect((await words.list(100)).map(({ gloss }) => gloss)).toEqual(['', 'river']);
});

test.each([
  ['waits its turn', ['first', 'bank']],
  ['is on its way', ['bank']],
])('a draft that %s when a later one comes doesn’t take its place', async (_, waiting) => {
  const { words, service, queue } = open();
  await queue(...waiting);
  service.clearLog();
  let deliver = () => {};
  const delivered = new Promise<void>((resolve) => (deliver = resolve));
  service.disturb(path, (answer) => delivered.then(answer));
  const flush = words.flushPending();
  await vi.waitFor(() => expect(service.log).toHaveLength(1));
  const later = words.add(word('bank', 'river'));
  await Promise.race([later, new Promise((resolve) => setTimeout(resolve, 50))]);
  deliver();
  await Promise.all([flush, later]);
  expect((await words.list(100)).find(({ surface }) => surface === 'bank')!.gloss).toBe('river');
  expect(await words.pendingCount()).toBe(0);
});

test.each<[string, (connection: ReturnType<typeof open>, entry: VocabEntry) => Promise<unknown>]>([
  ['waits', ({ words }, entry) => words.delete(entry)],
  [
    'is on its way',
    async ({ words, service }, entry) => {
      let deletion;
      service.disturb(path, async (answer) => {
        deletion = words.delete(entry);
        await new Promise((resolve) => setTimeout(resolve, 20));
        return answer();
      });
      await words.flushPending();
      await deletion;
    },
  ],
  [
    'waits, and the reply to the deletion is lost',
    async ({ words, service }, entry) => {
      service.disturb(`${path}/${entry.id}`, unanswered);
      await expect(words.delete(entry)).rejects.toThrow(TransportError);
    },
  ],
])('a deleted word stays away although a draft of it %s', async (_, remove) => {
  const connection = open();
  const { words, service } = connection;
  service.disturb(path, unanswered);
  await expect(words.add(word('bank'))).rejects.toThrow(VocabQueuedException);
  await remove(connection, (await words.list(1))[0]!);
  await words.flushPending();
  expect(await surfaces(words)).toBe('');
});

test.each(['arrive at once', 'wait'])('a word and an excerpt of the same text stay apart when they %s', async (way) => {
  const { words, service } = open();
  const excerpt = new VocabDraft({ surface: 'bank', entryType: 'sentence' });
  const save = async (draft: VocabDraft) => {
    if (way === 'wait') service.disturb(path, lost);
    await words.add(draft).catch((error: unknown) => expect(error).toBeInstanceOf(VocabQueuedException));
  };
  const kept = async () => (await words.list(100)).map(({ entryType, gloss }) => [entryType, gloss]);
  for (const draft of [excerpt, word('bank', 'river'), excerpt]) await save(draft);
  await words.flushPending();
  expect(await kept()).toEqual([
    ['sentence', ''],
    ['word', 'river'],
  ]);
  const [first, second] = await words.list(100);
  await words.delete(first!);
  await save(excerpt);
  await words.delete(second!);
  await words.flushPending();
  expect(await kept()).toEqual([['sentence', '']]);
});

test.each([
  ['refused for good', () => failed(400, 10000, '词条无效'), 2, 0],
  ['refused without a code', () => Response.json({ message: 'no' }, { status: 400 }), 2, 0],
  ['refused for now', () => failed(400, 40001, '稍后再试'), 1, 2],
  ['in conflict', () => failed(409, 400, '冲突'), 1, 2],
  ['answered by a gateway', () => new Response('<html>Bad request</html>', { status: 400 }), 1, 2],
])('of three waiting drafts the second is %s', async (_, reply, sent, left) => {
  const { words, service, queue } = open();
  await queue('one', 'two', 'three');
  service.disturb(path, (answer) => answer());
  service.disturb(path, replaced(reply));
  expect([await words.flushPending(), await words.pendingCount()]).toEqual([sent, left]);
});

test.each([
  ['changed', 'revoke', 1],
  ['deleted', 'delete', 0],
] as const)(
  'a draft that can’t be sent while its account is %s waits for that account, if it still exists',
  async (_, end, left) => {
    const { words, service, session, device } = open();
    await session.restore();
    const account = session.scope.userId!;
    let lose = () => {};
    service.disturb(path, () => new Promise((_resolve, reject) => (lose = () => reject(new ConnectionLost()))));
    const late = words.add(word('late'));
    await vi.waitFor(() => expect(service.log.at(-1)!.method).toBe('POST'));
    service.accounts[end](account);
    await expect(words.stats()).rejects.toMatchObject({ code: end === 'delete' ? 40103 : 40101 });
    lose();
    await expect(late).rejects.toThrow(SessionChangedException);
    expect([...device.stored.records.keys()].filter((key) => key.includes(account))).toHaveLength(left);
  },
);

test('the counts and the excerpts of a book are read whole or not at all', async () => {
  const { words, service } = open();
  for (let i = 0; i < 130; i++) {
    await words.add(new VocabDraft({ surface: `${i}.`, entryType: 'sentence', bookId: '101' }));
  }
  await words.add(word('word'));
  expect([await words.stats(), await words.sentenceBooks()]).toEqual([
    { total: 131, sentences: 130 },
    [{ bookId: '101', count: 130 }],
  ]);
  expect(await words.excerptsForBook('101')).toHaveLength(130);
  const replies: [unknown, string][] = [
    [{ list: [], total: 1 }, '本书摘录分页不完整'],
    [{ list: [1], total: 1 }, '本书摘录条目无效'],
    [{ list: [] }, '本书摘录列表无效'],
  ];
  for (const [data, message] of replies) {
    service.disturb(
      path,
      replaced(() => succeeded(data)),
    );
    await expect(words.excerptsForBook('101')).rejects.toMatchObject({ code: 10006, message });
  }
  service.clearLog();
  await expect(words.delete(new VocabEntry({}))).rejects.toMatchObject({ code: 404 });
  expect(service.log).toEqual([]);
});
