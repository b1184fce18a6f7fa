import { strToU8, zipSync } from 'fflate';
import { expect, test } from 'vitest';
import { BookArchive } from './book_archive.ts';
import { readZipDirectory, readZipEntry } from './zip_archive.ts';

/** Changes a field of the only entry's directory record: `at` counts from the record's start. */
function patched(archive: Uint8Array, at: number, value: number): Uint8Array {
  const bytes = archive.slice();
  const view = new DataView(bytes.buffer);
  const record = view.getUint32(bytes.length - 6, true);
  view.setUint32(record + at, value, true);
  return bytes;
}

const read = (bytes: Uint8Array) => readZipEntry(bytes, readZipDirectory(bytes)[0]!);
const text = strToU8('Call me Ishmael. '.repeat(100));
const archive = zipSync({ 'a.txt': text });
/** Hardly packs, so it is unpacked piece by piece. */
const noise = Uint8Array.from({ length: 600_000 }, (_, i) => (i * i * 2654435761) >>> 13);
const large = zipSync({ 'a.bin': noise });
const [crc, size] = [16, 24];

test('reads stored and packed files, also behind other bytes', () => {
  expect(read(archive)).toEqual(text);
  expect(read(zipSync({ 'a.txt': [text, { level: 0 }] }))).toEqual(text);
  const shifted = new Uint8Array(archive.length + 100);
  shifted.set(archive, 100);
  expect(read(shifted)).toEqual(text);
  expect(large.length).toBeGreaterThan(300_000);
  expect(read(large).every((byte, i) => byte === noise[i])).toBe(true);
});

test('reads small archives in the form for large ones', () => {
  const bytes = Buffer.from(
    'UEsDBC0AAAAAAAAAIQDxhmx6//////////8BABQAYQEAEAADAAAAAAAAAAMAAAAAAAAAb25lUEsDBC0AAAAAAAAAIQBmisoR//////////8BAB' +
      'QAYgEAEAADAAAAAAAAAAMAAAAAAAAAdHdvUEsBAi0DLQAAAAAAAAAhAPGGbHr//////////wEAFAAAAAAAAAAAAIABAAAAAGEBABAAAwAAAAAA' +
      'AAADAAAAAAAAAFBLAQItAy0AAAAAAAAAIQBmisoR//////////8BABwAAAAAAAAAAACAAf////9iAQAYAAMAAAAAAAAAAwAAAAAAAAA2AAAAAA' +
      'AAAFBLBgYsAAAAAAAAAC0ALQAAAAAAAAAAAAIAAAAAAAAAAgAAAAAAAACOAAAAAAAAAGwAAAAAAAAAUEsGBwAAAAD6AAAAAAAAAAEAAABQSwUG' +
      'AAAAAAIAAgCOAAAAbAAAAAAA',
    'base64',
  );
  const texts = readZipDirectory(bytes).map((entry) => new TextDecoder().decode(readZipEntry(bytes, entry)));
  expect(texts).toEqual(['one', 'two']);
});

test.each([
  ['a wrong checksum', patched(archive, crc, 1)],
  ['less data than declared', patched(archive, size, 5000)],
  ['more data than declared', patched(archive, size, 5)],
  ['much more data than declared', patched(large, size, 5)],
  ['more than a book may hold', patched(archive, size, 33 << 20)],
  ['an unknown packing', patched(archive, 8, 12 << 16)],
  ['content cut off', patched(archive, 20, 1 << 20)],
  ['a directory elsewhere', patched(archive, 0, 0)],
  ['no archive', text],
  ['nothing', new Uint8Array()],
])('refuses %s', (_, bytes) => {
  expect(() => read(bytes)).toThrow(expect.objectContaining({ name: 'ArchiveError' }));
});

test('no name leads out of the archive, and names of other systems are found', () => {
  const names = ['../up.txt', 'a/../../up.txt', '/root.txt', 'Bilder\\Café.JPG'];
  const files = new BookArchive(zipSync(Object.fromEntries(names.map((name) => [name, text]))));
  expect([...files.names]).toEqual(['Bilder/Café.JPG']);
  expect(files.find('bilder/cafe\u0301.jpg')?.name).toBe('Bilder/Café.JPG');
  expect(files.find('Bilder/Café.JPG?v=2')?.name).toBe('Bilder/Café.JPG');
  expect(files.find('bilder/cafe.jpg')).toBeUndefined();
});
