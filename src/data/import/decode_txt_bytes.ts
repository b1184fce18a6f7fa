import { FormatError } from '../../common/errors.ts';

/** The text of a plain-text file; throws a `FormatError` when no supported encoding fits. */
export function decodeTxtBytes(bytes: Uint8Array): string {
  const text = decodeStrictly('utf-8', bytes) ?? decodeByMark(bytes) ?? decodeStrictly('gbk', bytes);
  if (text === undefined) throw new FormatError('TXT 编码暂不支持（目前支持 UTF-8 / GBK）');
  return text;
}

function decodeStrictly(encoding: string, bytes: Uint8Array): string | undefined {
  try {
    const text = new TextDecoder(encoding, { fatal: true }).decode(bytes);
    // GBK has characters that stand for nothing; a text full of them is in another encoding.
    return encoding === 'gbk' && text.includes('\ufffd') ? undefined : text;
  } catch (error) {
    if (error instanceof TypeError) return undefined;
    throw error;
  }
}

/** Undefined without the mark of UTF-16 or UTF-32. */
export function decodeByMark(bytes: Uint8Array): string | undefined {
  const starts = (...mark: number[]) => mark.every((byte, i) => bytes[i] === byte);
  // The longer marks first: one of them begins with a shorter one.
  if (starts(0xff, 0xfe, 0, 0)) return decodeUtf32(bytes, true);
  if (starts(0, 0, 0xfe, 0xff)) return decodeUtf32(bytes, false);
  if (starts(0xff, 0xfe)) return new TextDecoder('utf-16le').decode(bytes);
  if (starts(0xfe, 0xff)) return new TextDecoder('utf-16be').decode(bytes);
  return undefined;
}

function decodeUtf32(bytes: Uint8Array, littleEndian: boolean): string {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const characters: string[] = [];
  for (let at = 4; at + 4 <= bytes.length; at += 4) {
    const point = view.getUint32(at, littleEndian);
    characters.push(point <= 0x10ffff ? String.fromCodePoint(point) : '\ufffd');
  }
  return characters.join('');
}
