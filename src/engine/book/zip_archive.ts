import { Inflate, inflateSync } from 'fflate';
import { crc32 } from './crc32.ts';

/** What one book may cost. Whatever passed the import's checks opens. */
export const archiveLimits = {
  fileBytes: 64 << 20,
  entries: 10_000,
  entryBytes: 32 << 20,
  totalBytes: 256 << 20,
};

export const damaged = 'EPUB 文件损坏或格式不支持';
const wrongContent = 'EPUB 内容校验失败';

/** A damaged archive, or one that asks for more than the limits. Its message is for the reader. */
export class ArchiveError extends Error {
  constructor(message: string) {
    super(message);
    this.name = 'ArchiveError';
  }
}

/** One file of a ZIP archive as its central directory describes it. */
export interface ArchiveEntry {
  /** With "/" between folders. */
  readonly name: string;
  /** Uncompressed size that the directory declares. */
  readonly size: number;
  readonly compressedSize: number;
  readonly crc: number;
  /** 0 stored, 8 deflated. */
  readonly method: number;
  readonly encrypted: boolean;
  /** The name was stored as UTF-8, so it can be trusted. */
  readonly utf8Name: boolean;
  readonly symbolicLink: boolean;
  readonly headerOffset: number;
}

const endOfDirectory = 0x06054b50;
const endOfLargeDirectory = 0x06064b50;
const directoryEntry = 0x02014b50;
const localEntry = 0x04034b50;

/** Every entry in directory order, folders included. Reads no content. */
export function readZipDirectory(bytes: Uint8Array): ArchiveEntry[] {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const { count, start, length, end } = findDirectory(view);
  if (count > archiveLimits.entries) throw new ArchiveError('EPUB 内文件数量过多');

  const entries: ArchiveEntry[] = [];
  // Bytes before the archive shift every offset that it holds.
  const shift = Math.max(0, end - length - start);
  let at = start + shift;
  for (let i = 0; i < count; i++) {
    if (at + 46 > view.byteLength || view.getUint32(at, true) !== directoryEntry) {
      throw new ArchiveError(damaged);
    }
    const flags = view.getUint16(at + 8, true);
    const nameLength = view.getUint16(at + 28, true);
    const extra = at + 46 + nameLength;
    const extraLength = view.getUint16(at + 30, true);
    const next = extra + extraLength + view.getUint16(at + 32, true);
    if (next > view.byteLength) throw new ArchiveError(damaged);
    const numbers = [view.getUint32(at + 24, true), view.getUint32(at + 20, true), view.getUint32(at + 42, true)];
    const [size, compressedSize, offset] = withLargeNumbers(numbers, view, extra, extra + extraLength);
    const utf8Name = (flags & 0x800) !== 0;
    entries.push({
      name: decodeName(bytes.subarray(at + 46, extra)).replaceAll('\\', '/'),
      size: size!,
      compressedSize: compressedSize!,
      crc: view.getUint32(at + 16, true),
      method: view.getUint16(at + 10, true),
      encrypted: (flags & 1) !== 0,
      utf8Name,
      symbolicLink: view.getUint32(at + 38, true) >>> 28 === 0xa,
      headerOffset: offset! + shift,
    });
    at = next;
  }
  return entries;
}

/** The entry's content, checked against its declared size and checksum. */
export function readZipEntry(
  bytes: Uint8Array,
  entry: ArchiveEntry,
  maxBytes = archiveLimits.entryBytes,
): Uint8Array<ArrayBuffer> {
  if (entry.encrypted) throw new ArchiveError('暂不支持加密 EPUB');
  if (entry.size > maxBytes) throw new ArchiveError('EPUB 解压后过大');
  const packed = storedBytes(bytes, entry);
  let content: Uint8Array<ArrayBuffer>;
  if (entry.method === 0) {
    content = packed.slice();
  } else if (entry.method === 8) {
    try {
      content = inflate(packed, entry.size);
    } catch {
      throw new ArchiveError(wrongContent);
    }
  } else {
    throw new ArchiveError('EPUB 压缩格式不支持');
  }
  if (content.length > entry.size) throw new ArchiveError('EPUB 解压内容超过声明大小');
  if (content.length !== entry.size || crc32(content) !== entry.crc) throw new ArchiveError(wrongContent);
  return content;
}

/** Gives one byte too many when there is more than the declared size, and stops soon after it finds out. */
function inflate(packed: Uint8Array, size: number): Uint8Array<ArrayBuffer> {
  const content = new Uint8Array(size + 1);
  // In one go is twice as fast, but it works through all that the data unpacks to, up to 1,032 times its length.
  if (packed.length <= 1 << 18) return inflateSync(packed, { out: content });
  let written = 0;
  const stream = new Inflate((chunk) => {
    content.set(chunk.subarray(0, content.length - written), written);
    written = Math.min(written + chunk.length, content.length);
  });
  for (let at = 0; at < packed.length && written <= size; at += 16_384) {
    stream.push(packed.subarray(at, at + 16_384), at + 16_384 >= packed.length);
  }
  return content.subarray(0, written);
}

/** The entry's bytes as they stand in the file, not inflated. */
function storedBytes(bytes: Uint8Array, entry: ArchiveEntry): Uint8Array {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const at = entry.headerOffset;
  if (at + 30 > bytes.length || view.getUint32(at, true) !== localEntry) {
    throw new ArchiveError(wrongContent);
  }
  const start = at + 30 + view.getUint16(at + 26, true) + view.getUint16(at + 28, true);
  if (start + entry.compressedSize > bytes.length) throw new ArchiveError(wrongContent);
  return bytes.subarray(start, start + entry.compressedSize);
}

/** Some programs write archives of any size in the form for more than 4 GB. */
function findDirectory(view: DataView): { count: number; start: number; length: number; end: number } {
  const end = findEndOfDirectory(view);
  const large = end - 76;
  if (large >= 0 && view.getUint32(large, true) === endOfLargeDirectory) {
    const number = (at: number) => Number(view.getBigUint64(large + at, true));
    return { count: number(32), length: number(40), start: number(48), end: large };
  }
  const [length, start] = [view.getUint32(end + 12, true), view.getUint32(end + 16, true)];
  return { count: view.getUint16(end + 10, true), length, start, end };
}

/** Numbers that have no room in an entry's record stand in its extra field, in their order. */
function withLargeNumbers(numbers: readonly number[], view: DataView, from: number, to: number): readonly number[] {
  if (!numbers.includes(0xffffffff)) return numbers;
  for (let at = from; at + 4 <= to; at += 4 + view.getUint16(at + 2, true)) {
    if (view.getUint16(at, true) !== 1) continue;
    let next = at + 4;
    return numbers.map((number) => {
      if (number !== 0xffffffff || next + 8 > to) return number;
      next += 8;
      return Number(view.getBigUint64(next - 8, true));
    });
  }
  return numbers;
}

function findEndOfDirectory(view: DataView): number {
  const first = Math.max(0, view.byteLength - 22 - 0xffff);
  for (let at = view.byteLength - 22; at >= first; at--) {
    if (view.getUint32(at, true) === endOfDirectory) return at;
  }
  throw new ArchiveError(damaged);
}

function decodeName(name: Uint8Array): string {
  // Systems without UTF-8 wrote names in their own encoding; Chinese ones hardly ever look like another's.
  for (const encoding of ['utf-8', 'gb18030']) {
    try {
      return new TextDecoder(encoding, { fatal: true }).decode(name);
    } catch {
      // The next one may fit.
    }
  }
  return Array.from(name, (code) => (code < 128 ? String.fromCharCode(code) : codePage437[code - 128])).join('');
}

/** The upper half of the characters that ZIP itself assumes. */
const codePage437 =
  'ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜ¢£¥₧ƒáíóúñÑªº¿⌐¬½¼¡«»░▒▓│┤╡╢╖╕╣║╗╝╜╛┐└┴┬├─┼╞╟╚╔╩╦╠═╬╧╨╤╥╙╘╒╓╫╪┘┌█▄▌▐▀' +
  'αßΓπΣσµτΦΘΩδ∞φε∩≡±≥≤⌠⌡÷≈°∙·√ⁿ²■\u00a0';
