/** The text of a book's file by its byte order mark, its own declaration, else by what its bytes can be. */
export function decodeText(bytes: Uint8Array): string {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes);
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return new TextDecoder('utf-16be').decode(bytes);
  if (bytes[0] === 0x3c && bytes[1] === 0) return new TextDecoder('utf-16le').decode(bytes);
  if (bytes[0] === 0 && bytes[1] === 0x3c) return new TextDecoder('utf-16be').decode(bytes);
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes);
  } catch {
    const decoder = decoderFor(declaredEncoding(bytes) ?? 'windows-1252');
    // These two are also written by programs that don't know better.
    const isSure = !['windows-1252', 'utf-8'].includes(decoder.encoding);
    return (isSure || !isChinese(bytes) ? decoder : new TextDecoder('gbk')).decode(bytes);
  }
}

function declaredEncoding(bytes: Uint8Array): string | undefined {
  const start = new TextDecoder('latin1').decode(bytes.subarray(0, 1024));
  return /(?:encoding|charset)\s*=?\s*["']?\s*([\w:.-]+)/i.exec(start)?.[1];
}

/** Whether all but ASCII is pairs of bytes as in GB 2312. Western accents hardly pair, and never four in a row. */
function isChinese(bytes: Uint8Array): boolean {
  const text = new TextDecoder('latin1').decode(bytes);
  return /(?:[\xb0-\xf7][\xa1-\xfe]){2}/.test(text) && !/[^\0-\x7f]/.test(text.replace(/[\xa1-\xf7][\xa1-\xfe]/g, ''));
}

function decoderFor(label: string): TextDecoder {
  try {
    return new TextDecoder(label);
  } catch {
    return new TextDecoder();
  }
}
