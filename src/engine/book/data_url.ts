/** The content of a "data:" address; undefined when it can't be read. */
export function readDataUrl(url: string): Uint8Array<ArrayBuffer> | undefined {
  const comma = url.indexOf(',');
  if (comma < 0) return undefined;
  try {
    const content = decodeURIComponent(url.slice(comma + 1));
    if (!/;\s*base64\s*$/i.test(url.slice(0, comma))) return new TextEncoder().encode(content);
    return Uint8Array.from(atob(content), (char) => char.charCodeAt(0));
  } catch {
    return undefined;
  }
}
