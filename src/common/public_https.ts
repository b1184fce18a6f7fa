import { FormatError } from './errors.ts';
import { parseUrl } from './parse_url.ts';

/** Names for private use, and services that resolve any name below them to a private address. */
const refusedDomains = [
  ...['localhost', 'local', 'internal', 'lan', 'test', 'invalid', 'example', 'home', 'onion'],
  ...['nip.io', 'sslip.io', 'localtest.me', 'lvh.me'],
];
const address = /^https:\/\/([a-z0-9.-]{1,253})(?::443)?(?:[/?][^#]*)?$/i;
const label = /^[a-z0-9](?:[a-z0-9-]{0,61}[a-z0-9])?$/;

/** Judges the text as it is written: `URL` mends much that must fail here, such as a backslash or "%62" in the host. */
export function isPublicHttps(text: string): boolean {
  const host = address.exec(text)?.[1]?.toLowerCase();
  if (host === undefined || text !== text.trim()) return false;
  const labels = host.split('.');
  return (
    labels.length >= 2 &&
    labels.every((part) => label.test(part)) &&
    /^[a-z]/.test(labels.at(-1)!) &&
    !refusedDomains.some((domain) => `.${host}`.endsWith(`.${domain}`)) &&
    parseUrl(text) !== undefined
  );
}

/** Every outside address passes here before it is opened or loaded. */
export function checkedPublicHttps(text: string): URL {
  if (!isPublicHttps(text)) throw new FormatError('资源站链接必须是公共 HTTPS 域名');
  return new URL(text);
}
