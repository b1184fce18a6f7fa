import { parseUrl } from '../common/parse_url.ts';

const allowed = new Set(['https:', 'http:', 'mailto:', 'tel:']);

/** Opens an address outside the app; false when it is none that leads there or the browser refused. Call it from a tap. */
export function openLink(address: string): boolean {
  if (!allowed.has(parseUrl(address)?.protocol ?? '')) return false;
  const opened = window.open(address, '_blank');
  if (!opened) return false;
  // The other site gets no hold on this window.
  opened.opener = null;
  return true;
}
