/** Undefined where the text is no address. `URL.parse` and `URL.canParse` are missing on phones that Vuna runs on. */
export function parseUrl(text: string, base?: string | URL): URL | undefined {
  try {
    return new URL(text, base);
  } catch {
    return undefined;
  }
}
