import { expect, test, vi } from 'vitest';
import { Held, lost } from '../../../service/trouble.ts';
import { FakeViewContext } from '../../app/testing/fake_view_context.ts';
import { formatBytes } from '../../common/format/format_number.ts';
import { openLibraryOn } from '../../data/library/testing/library_in_tests.ts';
import { SignInDevice } from '../../data/sign_in/testing/sign_in_in_tests.ts';
import { DictPackSnapshot } from '../../dict/dict_pack_info.ts';
import { chinese } from '../../ui/testing/languages.ts';
import { packAction, packStatusText } from './pack_status.ts';
import { SettingsState } from './settings_state.ts';

async function openSettings() {
  const connection = await SignInDevice.signedIn();
  const { session, service } = connection;
  const library = await openLibraryOn(connection, true);
  const context = new FakeViewContext('english', { edition: 'reader', session, library });
  void context.navigator.push('/settings', () => null);
  const confirm = () => context.navigator.top.close(true);
  return { session, service, library, context, confirm, state: new SettingsState(context) };
}

test('a cache that could not be cleared is not called cleared', async () => {
  const { library, context, confirm, state } = await openSettings();
  vi.spyOn(library, 'cleanCache').mockRejectedValue(new Error());
  await Promise.all([state.confirmCleanCache(), confirm()]);
  expect(context.toast).toBe('Could not clear the cache. Try again.');
});

test('signing out shows that it runs, stays on the page when it fails, and leads home when it works', async () => {
  const { session, service, context, confirm, state } = await openSettings();
  const onSignedOut = vi.fn();
  service.disturb('/api/app/v1/auth/logout', lost, 3);
  await Promise.all([state.confirmLogout(onSignedOut), confirm()]);
  expect([context.toast, context.navigator.top.name]).toEqual([
    expect.stringContaining('still signed in'),
    '/settings',
  ]);

  const slow = new Held();
  service.disturb('/api/app/v1/auth/logout', slow.trouble);
  const signingOut = Promise.all([state.confirmLogout(onSignedOut), confirm()]);
  await slow.arrived;
  expect(state.signingOut).toBe(true);
  slow.release();
  await signingOut;
  expect([session.status, onSignedOut.mock.calls.length, context.navigator.canPop]).toEqual(['guest', 1, false]);
});

test('sizes change their unit at 1,024', () => {
  expect([1023, 1024, 2 ** 20 - 1, 2 ** 30].map(formatBytes)).toEqual(['1023 B', '1.0 KB', '1024.0 KB', '1024.0 MB']);
});

const listed = { lang: 'fr', name: '', version: '2', size: 1536, sha256: 'new', url: '/fr' };
const [older, newest] = [
  { version: '1', sha256: 'old' },
  { version: '', sha256: 'new' },
];

test.each([
  [listed, undefined, undefined, '未安装 · 2KB', 'download'],
  [listed, older, undefined, '可更新 · 2KB', 'update'],
  [listed, newest, undefined, '已安装', undefined],
  [listed, undefined, '校验失败，已保留原词包', '校验失败', 'retry'],
  [listed, older, '校验失败，已保留原词包', '校验失败，已保留原词包', 'retry'],
  [undefined, older, undefined, '已安装 · 1', undefined],
  [undefined, undefined, undefined, '暂不可下载', undefined],
])('pack %# says how it stands and offers what fits', (info, installed, error, text, action) => {
  const pack = new DictPackSnapshot('fr', info, installed, false, 0, error);
  expect([packStatusText(chinese, pack), packAction(pack)]).toEqual([text, action]);
});
