import { expect, test } from 'vitest';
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
