import { afterEach, expect, test, vi } from 'vitest';
import { AppRelease } from '../../data/update/app_release.ts';
import { UpdateOpener } from './update_opener.ts';

afterEach(() => vi.useRealTimers());

const release = AppRelease.fromJson({ version_name: '2', build_number: 2, download_url: 'https://vuna.test/get' });

/** `looks` are what comes of each look for the next version: it is there, it isn't, or that can't be told. */
function openerWith(...looks: (boolean | Error)[]) {
  const fetchNextVersion = async () => {
    const look = looks.shift() ?? new Error('One look too many');
    if (look instanceof Error) throw look;
    return look;
  };
  const device = { fetchNextVersion, restart: vi.fn(), openLink: vi.fn(() => true) };
  return { ...device, opener: new UpdateOpener(release, device) };
}

const lost = new TypeError('Failed to fetch');

test.each([
  ['was ready when the dialog opened', 0, [true], 'restart'],
  ['has reached the server since', 61, [false, true], 'restart'],
  ['was lost on its way, and comes now', 0, [lost, true], 'restart'],
  ['did not exist a minute ago', 59, [false], 'download'],
  ['still does not exist', 61, [false, false], 'download'],
  ['is lost again', 0, [lost, lost], 'nothing'],
] as const)('a next version that %s, at a tap after %d s: %j leads to %s', async (_, seconds, looks, what) => {
  vi.useFakeTimers();
  const { opener, restart, openLink } = openerWith(...looks);
  await vi.advanceTimersByTimeAsync(seconds * 1000);
  expect(await opener.openUpdate()).toBe(what !== 'nothing');
  expect(restart).toHaveBeenCalledTimes(what === 'restart' ? 1 : 0);
  expect(openLink.mock.calls).toEqual(what === 'download' ? [['https://vuna.test/get']] : []);
  expect(opener.busy).toBe(what === 'restart');
});

test('who leaves the dialog while the version is on its way is not thrown out of a book later', async () => {
  const { opener, restart } = openerWith(true);
  const opening = opener.openUpdate();
  opener.dispose();
  await opening;
  expect(restart).not.toHaveBeenCalled();
});
