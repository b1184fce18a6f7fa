import { expect, test, vi } from 'vitest';
import { ImageCache } from './image_cache.ts';
import { MemoryFiles } from './memory_files.ts';

test('a picture is fetched once, kept for later runs, and only when it is one', async () => {
  const asked: string[] = [];
  const online = async (address: string | URL | Request) => {
    asked.push(String(address));
    const type = String(address).endsWith('.png') ? 'image/png' : 'text/html';
    return new Response('12345', { headers: { 'content-type': type } });
  };
  const offline = async () => {
    throw new TypeError('No network');
  };
  const files = new MemoryFiles();
  const cache = new ImageCache(files, online);
  await Promise.all([cache.load('https://a/1.png'), cache.load('https://a/1.png')]);
  await expect(cache.load('https://a/login')).rejects.toThrow();
  expect(asked).toEqual(['https://a/1.png', 'https://a/login']);

  const later = new ImageCache(files, offline);
  expect(await (await later.load('https://a/1.png')).text()).toBe('12345');
  await expect(later.load('https://a/login')).rejects.toThrow();
  expect(await later.byteCount()).toBe(5);
  await later.clear();
  expect(await later.byteCount()).toBe(0);
});

test('beyond its limit it gives up what an earlier run left, then what has been unused longest', async () => {
  const files = new MemoryFiles();
  const online = async () => new Response('12345', { headers: { 'content-type': 'image/png' } });
  const show = async (cache: ImageCache, names: string) => {
    for (const name of names) await cache.load(name);
  };
  await show(new ImageCache(files, online), 'ab');
  const cache = new ImageCache(files, online, 15);
  await show(cache, 'cadeaf');

  await expect.poll(() => cache.byteCount()).toBe(15);
  const offline = new ImageCache(files, () => Promise.reject(new TypeError('No network')));
  const outcomes = await Promise.allSettled([...'abcdef'].map((name) => offline.load(name)));
  expect([...'abcdef'].filter((_, i) => outcomes[i]!.status === 'fulfilled')).toEqual(['a', 'e', 'f']);
});

test('a kept SVG comes back with its type, without which no browser draws it', async () => {
  const files = new MemoryFiles();
  const online = async () => new Response('\n<svg/>', { headers: { 'content-type': 'image/svg+xml' } });
  await new ImageCache(files, online).load('cover');
  expect((await new ImageCache(files, online).load('cover')).type).toBe('image/svg+xml');
});

test('a request ends when the last who waits gives up, and the next asks anew', async () => {
  const requests: { readonly signal: AbortSignal; readonly answer: (reply: Response) => void }[] = [];
  const slow: typeof fetch = (_, options) =>
    new Promise((answer) => requests.push({ signal: options!.signal!, answer }));
  const cache = new ImageCache(new MemoryFiles(), slow);
  const rows = [new AbortController(), new AbortController()];
  for (const { signal } of rows) void cache.load('cover', undefined, signal);
  await expect.poll(() => requests).toHaveLength(1);
  expect(rows.map((row) => (row.abort(), requests[0]!.signal.aborted))).toEqual([false, true]);

  const again = cache.load('cover');
  await expect.poll(() => requests).toHaveLength(2);
  requests[1]!.answer(new Response('12345', { headers: { 'content-type': 'image/png' } }));
  expect(await (await again).text()).toBe('12345');
});

test('a picture shows while it is still being written, and is not fetched again meanwhile', async () => {
  const files = new MemoryFiles();
  vi.spyOn(files, 'write').mockReturnValue(new Promise(() => {}));
  const online = vi.fn<typeof fetch>(async () => new Response('12345', { headers: { 'content-type': 'image/png' } }));
  const cache = new ImageCache(files, online);
  expect([(await cache.load('cover')).size, (await cache.load('cover')).size]).toEqual([5, 5]);
  expect(online).toHaveBeenCalledOnce();
});
