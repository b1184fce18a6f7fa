/** A font file in form only: one table, which holds `content` and ends the file. */
export function testFont(content: Uint8Array, signature = '\0\x01\0\0'): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(28 + content.length);
  new TextEncoder().encodeInto(signature, bytes);
  const view = new DataView(bytes.buffer);
  view.setUint16(4, 1);
  view.setUint32(20, 28);
  view.setUint32(24, content.length);
  bytes.set(content, 28);
  return bytes;
}
