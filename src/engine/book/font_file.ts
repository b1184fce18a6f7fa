const signatures = new Set(['\0\x01\0\0', 'OTTO', 'true']);
const headerLength = 12;
const entryLength = 16;

/**
 * Whether the bytes are a font that needs no unpacking, with all its tables. The text library takes one that was cut
 * short as well, and draws invisible letters.
 */
export function isWholeFont(bytes: Uint8Array): boolean {
  if (bytes.length < headerLength || !signatures.has(String.fromCharCode(...bytes.subarray(0, 4)))) return false;
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const end = headerLength + entryLength * view.getUint16(4);
  if (end === headerLength || end > bytes.length) return false;
  for (let entry = headerLength; entry < end; entry += entryLength) {
    const [offset, length] = [view.getUint32(entry + 8), view.getUint32(entry + 12)];
    if (offset + length > bytes.length) return false;
  }
  return true;
}
