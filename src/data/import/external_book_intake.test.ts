import { afterEach, expect, test, vi } from 'vitest';
import type { HostCallHandler, HostChannel } from '../../platform/host_channel.ts';
import { MissingHostError } from '../../platform/host_channel.ts';
import { ExternalBookIntake } from './external_book_intake.ts';

/** A host app that lists every file until it hears that it isn't needed any more. */
class FakeHost implements HostChannel {
  files: readonly object[] = [];
  handler: HostCallHandler | undefined;

  async invoke(method: string, args?: unknown): Promise<unknown> {
    if (method === 'takePending') return this.files;
    this.files = this.files.filter((file) => (file as { path?: unknown }).path !== (args as { path: string }).path);
    return undefined;
  }

  setHandler(handler: HostCallHandler | undefined): void {
    this.handler = handler;
  }
}

afterEach(() => {
  vi.unstubAllGlobals();
});

test('files come once and in their order, and are gone from the host after they were read', async () => {
  const host = new FakeHost();
  const intake = new ExternalBookIntake(host);
  const file = (id: string, more = {}) => ({ id, name: `${id}.epub`, path: `/tmp/${id}`, ...more });
  host.files = [file('a'), { id: 7, name: 'x', path: 'x' }, file('b')];
  await Promise.all([intake.start(), intake.start()]);
  expect(intake.pendingCount).toBe(2);

  host.files = [...host.files, file('c', { name: 'c.pdf', error: '仅支持 EPUB 和 TXT 文件' })];
  await Promise.all([host.handler!('filesAvailable', undefined), host.handler!('filesAvailable', undefined)]);
  const taken = [intake.takeNext()!, intake.takeNext()!, intake.takeNext()!];
  expect([taken.map(({ id }) => id), intake.takeNext()]).toEqual([['a', 'b', 'c'], undefined]);

  vi.stubGlobal('fetch', async () => new Response('book'));
  expect(await (await taken[0]!.readBytes()).text()).toBe('book');
  vi.stubGlobal('fetch', async () => ({ ok: true, blob: async () => ({ size: 70_000_000 }) }));
  await expect(taken[1]!.readBytes()).rejects.toThrow('文件超过 64 MB');
  await expect(taken[2]!.readBytes()).rejects.toThrow('PDF 版面固定');

  for (const each of taken) await intake.discard(each);
  expect(host.files).toEqual([{ id: 7, name: 'x', path: 'x' }]);
});

test('without a host there is nothing to receive', async () => {
  const host = new FakeHost();
  host.invoke = () => Promise.reject(new MissingHostError());
  const intake = new ExternalBookIntake(host);
  await intake.start();
  expect(intake.pendingCount).toBe(0);
});
