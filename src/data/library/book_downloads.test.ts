import { expect, test, vi } from 'vitest';
import { createService } from '../../../service/create_service.ts';
import { failed } from '../../../service/replies.ts';
import { replaced } from '../../../service/trouble.ts';
import { BookDocument } from '../../engine/book/book_document.ts';
import { FakeDevice } from '../../platform/testing/fake_device.ts';
import { ServiceConnection } from '../testing/service_connection.ts';
import { BookDetail } from './book_detail.ts';
import { HttpBookRepository } from './book_repository.ts';
import { expectSoundFiles, openServiceLibrary } from './testing/library_in_tests.ts';

vi.spyOn(console, 'debug').mockImplementation(() => {});

const filePath = '/api/app/v1/books/101/file';

test('a book is downloaded once, again when its file is gone, and kept while it is on anyone’s shelf', async () => {
  const service = createService();
  const device = new FakeDevice();
  const library = await openServiceLibrary(service, device);
  const { session, client } = new ServiceConnection({ service, device, readerBootstrap: false });
  const detailOf = (id: string) => new HttpBookRepository(session, device.files, true, client).getBook(id);
  const snowQueen = await detailOf('101');
  const progress: number[] = [];
  const downloads = () => service.log.filter(({ path }) => path === filePath).length;

  const book = await library.ensureDownloaded(snowQueen, undefined, {
    onProgress: (fraction) => progress.push(fraction),
  });
  expect(book).toMatchObject({
    relPath: 'books/101.epub',
    downloaded: true,
    onShelf: false,
    titleZh: '白雪皇后',
  });
  expect(progress.at(-1)).toBe(1);
  expect(BookDocument.open(await device.files.read('documents', book.relPath)).info.title).toBe(book.title);
  await library.ensureDownloaded(snowQueen);
  expect(downloads()).toBe(1);
  await device.files.remove('documents', book.relPath);
  await Promise.all([library.ensureDownloaded(snowQueen), library.ensureDownloaded(snowQueen)]);
  expect(downloads()).toBe(3);
  await expectSoundFiles(library, device);

  await library.addToShelf('101');
  await library.ensureDownloaded(await detailOf('102'));
  const bytes = await device.files.length('documents', 'books/102.epub');
  // Another account comes, whose shelf is empty.
  service.accounts.revoke(library.ownerId!);
  await library.sync();
  await vi.waitFor(() => expect(library.isRestored).toBe(true));
  expect(await library.cacheBytes()).toBe(bytes);
  expect(await library.cleanCache()).toEqual(['books/102.epub']);
  expect(library.byBookId('102')).toBeUndefined();
  await expectSoundFiles(library, device);
  library.dispose();
});

test('a download whose record was refused is stored with the next write', async () => {
  const service = createService();
  const device = new FakeDevice();
  const library = await openServiceLibrary(service, device);
  const { session, client } = new ServiceConnection({ service, device, readerBootstrap: false });
  const detail = await new HttpBookRepository(session, device.files, true, client).getBook('101');
  vi.spyOn(device.preferences, 'setAll').mockRejectedValueOnce(new Error('full'));
  await library.ensureDownloaded(detail);
  await library.updateProgress('srv_101', '/6/4', 0.5);
  library.dispose();
  const next = await openServiceLibrary(service, device.restart());
  expect(next.byBookId('101')).toMatchObject({ downloaded: true, fraction: 0.5 });
  next.dispose();
});

test.each([
  ['is refused twice', [replaced(() => failed(403, 403, '')), replaced(() => failed(403, 403, ''))], { code: 403 }],
  ['is refused once', [replaced(() => failed(403, 403, ''))], undefined],
  ['isn’t there', [replaced(() => failed(404, 404, ''))], { code: 404, message: '下载失败（HTTP 404）' }],
  [
    'is cut off',
    [replaced(() => new Response('half', { headers: { 'content-length': '100' } }))],
    { code: 10000, message: '书籍下载不完整，请重试' },
  ],
  ['is a page', [replaced(() => new Response('<html>'))], { code: 10000, message: '书籍下载不完整，请重试' }],
  ['is empty', [replaced(() => new Response(''))], { code: 10000, message: '书籍下载不完整，请重试' }],
])('a download that %s', async (_, troubles, refusal) => {
  const service = createService();
  const { session, client, device } = new ServiceConnection({ service, readerBootstrap: false });
  const repository = new HttpBookRepository(session, device.files, true, client);
  const detail = await repository.getBook('101');
  await device.files.write('documents', 'books/101.epub', 'old');
  for (const trouble of troubles) service.disturb(filePath, trouble);
  const download = repository.downloadBook(detail);
  if (refusal) await expect(download).rejects.toMatchObject(refusal);
  else await expect(download).resolves.toBe('books/101.epub');
  const stored = await device.files.readText('documents', 'books/101.epub');
  expect(stored === 'old').toBe(refusal !== undefined);
  expect([...device.stored.files.keys()]).toEqual(['documents/books/101.epub']);
});

test('ids that are no file names are refused before any request, and so is all in the local edition', async () => {
  const service = createService();
  const { session, client, device } = new ServiceConnection({ service });
  const repository = new HttpBookRepository(session, device.files, true, client);
  for (const id of ['', '..', 'a/b', 'a\\b']) {
    const detail = BookDetail.fromJson({ id, download_url: '/file' });
    await expect(repository.downloadBook(detail)).rejects.toThrow('书籍编号无效');
  }
  const closed = new HttpBookRepository(session, device.files, false, client);
  await expect(closed.getBook('101')).rejects.toThrow('阅读版不提供官方书库');
  const detail = BookDetail.fromJson({ id: '101', download_url: '/file' });
  await expect(closed.downloadBook(detail)).rejects.toThrow('阅读版不提供官方书籍下载');
  expect(service.log).toEqual([]);
  expect([repository.resolveUrl('/c/1.png'), repository.resolveUrl('https://a.test/1')]).toEqual([
    'http://service.test/c/1.png',
    'https://a.test/1',
  ]);
});
