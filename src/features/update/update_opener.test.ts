import { expect, test, vi } from 'vitest';
import { AppRelease } from '../../data/update/app_release.ts';
import { UpdateOpener } from './update_opener.ts';

const release = AppRelease.fromJson({ version_name: '2', build_number: 2, download_url: 'https://vuna.test/get' });

function openerWith(fetchNextVersion: () => Promise<boolean>) {
  const device = { fetchNextVersion, restart: vi.fn(), openLink: vi.fn(() => false) };
  return { ...device, opener: new UpdateOpener(release, device) };
}

test('where the next version didn’t come, the download is tried, and the next tap gets the version', async () => {
  const { opener, restart, openLink } = openerWith(
    vi.fn().mockRejectedValueOnce(new TypeError()).mockResolvedValue(true),
  );
  expect([await opener.openUpdate(), opener.busy]).toEqual([false, false]);
  await opener.openUpdate();
  expect([openLink.mock.calls, restart.mock.calls]).toEqual([[['https://vuna.test/get']], [[]]]);
});

test('who leaves the dialog while the version is on its way is not thrown out of a book later', async () => {
  const { opener, restart } = openerWith(async () => true);
  const opening = opener.openUpdate();
  opener.dispose();
  await opening;
  expect(restart).not.toHaveBeenCalled();
});
