import { expect, test } from 'vitest';
import { checkedPublicHttps, isPublicHttps } from './public_https.ts';

const hostOf = (length: number) => `${'a'.repeat(63)}.`.repeat(3) + 'b'.repeat(length - 196) + '.org';

test.each([
  'https://books.org',
  'HTTPS://Books.ORG:443/a/b?q=a@b&r=红',
  'https://local.test.books.org/',
  'https://xn--bcher-kva.org/',
  `https://${hostOf(253)}/`,
])('%s is public', (address) => {
  expect(checkedPublicHttps(address).protocol).toBe('https:');
});

test.each([
  ...['http://books.org', 'https:books.org', 'https:///books.org', ' https://books.org', 'https://books.org/ '],
  ...['https://me@books.org', 'https://books.org\\@evil.org', 'https://bo\noks.org', 'https://%62ooks.org'],
  ...['https://bücher.org', 'https://books.org/#', 'https://books.org:8443', 'https://books', 'https://books..org'],
  ...['https://books.org.', 'https://-books.org', 'https://10.0.0.1', 'https://0x7f.0x1', 'https://[::1]/'],
  ...['https://printer.local', 'https://a.b.test', 'https://10.0.0.1.nip.io', 'https://LVH.me'],
  `https://${'a'.repeat(64)}.org`,
  `https://${hostOf(254)}`,
])('%j is not', (address) => {
  expect(isPublicHttps(address)).toBe(false);
});
