import { expect, test } from 'vitest';
import { HttpClient } from '../api/http_client.ts';
import { AppReleaseCheck } from './app_release.ts';
import { HttpAppReleaseRepository } from './app_release_repository.ts';
import { AppUpdateController, AppUpdateOnce } from './app_update_controller.ts';

const latest = { version_name: ' 1.4.0 ', build_number: 38, download_url: ' https://vuna.test/get ' };
const news = { latest, update_available: true, force_update: false };

function releasesOf(reply: () => Response, mayGoOnline = true) {
  const requests: Request[] = [];
  const http = new HttpClient(async (request) => (requests.push(request), reply()));
  return { requests, releases: new HttpAppReleaseRepository('https://api.test', () => mayGoOnline, http) };
}

test.each([
  ['version_name', '  '],
  ['build_number', 0],
  ['build_number', 3.5],
  ['build_number', '37'],
  ['download_url', 'http://vuna.test/'],
  ['download_url', 'https:///path'],
  ['apk_size_bytes', -1],
  ['release_notes', 1],
  ['apk_sha256', {}],
])('a release whose %s is %j is refused by that name', (key, value) => {
  expect(() => AppReleaseCheck.fromJson({ ...news, latest: { ...latest, [key]: value } })).toThrow(key);
});

test('a forced release is an available one, no release is neither, and notes fall back to the other language', () => {
  const notes = { release_notes: ' 更快 ', release_notes_en: ' ', published_at: 42, apk_size_bytes: null };
  const forced = AppReleaseCheck.fromJson({
    latest: { ...latest, ...notes },
    update_available: false,
    force_update: true,
  });
  expect([forced.updateAvailable, forced.latest?.label, forced.latest?.notesFor(true)]).toEqual([
    true,
    'v1.4.0 (38)',
    '更快',
  ]);
  expect(AppReleaseCheck.fromJson({ ...news, latest: null, force_update: true }).forceUpdate).toBe(false);
  expect(() => AppReleaseCheck.fromJson({ ...news, latest: null, update_available: 'true' })).toThrow('update flags');
});

const ofLength = (bytes: number) => new Response(JSON.stringify({ code: 0, data: news }).padEnd(bytes));

test.each([
  [() => ofLength(262_144), 'v1.4.0 (38)'],
  [() => ofLength(262_145), '版本检查失败'],
  [() => Response.json({ code: 0, data: news }, { status: 500 }), '版本检查失败'],
  [() => Response.json({ code: '0', data: news }), '版本检查响应无效'],
])('reply %# of the service gives what it should', async (reply, outcome) => {
  const check = releasesOf(reply).releases.fetch(37, 'official', 'android');
  expect(
    await check.then(
      ({ latest: release }) => release?.label,
      ({ message }: Error) => message,
    ),
  ).toBe(outcome);
});

test('nothing is asked without consent', async () => {
  const { releases, requests } = releasesOf(() => ofLength(0), false);
  await expect(releases.fetch(37, 'official', 'android')).rejects.toThrow('在线功能尚未启用');
  expect(requests).toEqual([]);
});

test.each([
  [{ ...news, force_update: true }, 38],
  [news, undefined],
  [null, undefined],
])('the start shares its one request, and stops the app only for a forced release: %#', async (data, build) => {
  const { releases, requests } = releasesOf(() => Response.json({ code: 0, data }));
  const controller = new AppUpdateController({
    platform: 'android',
    buildNumber: 37,
    releases,
    once: new AppUpdateOnce(),
  });
  const [release] = await Promise.all([controller.startupCheck(), controller.check().catch(() => {})]);
  expect([release?.buildNumber, await controller.startupCheck(), controller.checking]).toEqual([
    build,
    undefined,
    false,
  ]);
  expect(requests.map(({ url }) => url)).toEqual([
    'https://api.test/api/app/v1/app/release?platform=android&channel=official&build=37',
  ]);
});
