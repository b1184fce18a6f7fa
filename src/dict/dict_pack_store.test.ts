import { gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { failed, succeeded } from '../../service/replies.ts';
import { Held, lost, replaced } from '../../service/trouble.ts';
import { sha256Hex } from '../common/sha256.ts';
import { ServiceConnection } from '../data/testing/service_connection.ts';
import { FakeDevice } from '../platform/testing/fake_device.ts';
import { atEveryStep } from '../platform/testing/faults.ts';
import { HttpDictPackRepository } from './dict_pack_repository.ts';
import { DictPackStore } from './dict_pack_store.ts';
import { DictRouter } from './dict_router.ts';
import { dictionaryFile } from './testing/dictionaries_in_tests.ts';

const listPath = '/api/app/v1/dict-packs';
const filePath = `${listPath}/es/file`;

/** The service's own pack is too large to be installed again at every step. */
async function offeringSmallPack(): Promise<ServiceConnection> {
  const connection = new ServiceConnection();
  const { service } = connection;
  const { file, row } = await pack('n. 房子；家');
  service.on('GET', listPath, () => succeeded({ packs: [{ ...row, name: '西班牙语', version: '1' }] }));
  service.on(
    'GET',
    filePath,
    service.accounts.only(() => new Response(new Uint8Array(file))),
  );
  return connection;
}

async function openStore(given?: ServiceConnection, otherDevice?: FakeDevice) {
  const connection = given ?? (await offeringSmallPack());
  const device = otherDevice ?? connection.device;
  const { session, client, service } = connection;
  await session.restore();
  const router = new DictRouter(device.files, { sha256: '', length: 0, load: () => Promise.reject(new Error()) });
  const store = new DictPackStore({
    files: device.files,
    router,
    session,
    repository: new HttpDictPackRepository(session, client),
  });
  const meaning = async (word: string) => (await (await router.openForLanguage('es'))?.lookup(word))?.translation;
  return { connection, session, service, device, store, meaning };
}

/** A pack as the service offers it. */
async function pack(translation: string, lang = 'es') {
  const file = gzipSync(
    await dictionaryFile(
      [
        { word: 'casa', translation },
        { word: 'casas', lemma: 'casa' },
      ],
      { lang },
    ),
  );
  const sha256 = await sha256Hex(new Uint8Array(file));
  return { file, row: { lang: 'es', version: '2', size: file.length, sha256, url: filePath } };
}

const download = (file: Uint8Array) => replaced(() => new Response(new Uint8Array(file)));

test('a pack is listed, downloaded, read offline, found again, updated and deleted', async () => {
  const { connection, service, device, store, meaning } = await openStore();
  await store.ensureLoaded();
  expect(store.snapshot('es')).toMatchObject({ name: '西班牙语', installed: false, updateAvailable: false });
  const progress: number[] = [];
  store.addListener(() => progress.push(store.snapshot('es').progress));
  const first = store.download('es');
  await Promise.all([first, store.download('es'), store.download('en')]);
  expect([progress.at(0), progress.at(-1), Math.max(...progress.slice(0, -1))]).toEqual([0, 1, 0.99]);
  expect(service.log.filter(({ path }) => path === filePath)).toHaveLength(1);
  expect(await meaning('Casas')).toBe('n. 房子；家');

  const later = await openStore(connection, device.restart());
  const { row, file } = await pack('新');
  const written = { ...row, lang: ' ES ', sha256: row.sha256.toUpperCase() };
  service.on('GET', listPath, () => succeeded({ packs: [written, 7] }));
  await later.store.ensureLoaded();
  expect(later.store.snapshot('es')).toMatchObject({ installedVersion: '1', updateAvailable: true });
  service.disturb(filePath, download(file));
  await later.store.download('es');
  expect(later.store.snapshot('es')).toMatchObject({ installedVersion: '2', updateAvailable: false });
  expect(await later.meaning('casa')).toBe('新');

  await later.store.delete('es');
  expect(await later.meaning('casa')).toBeUndefined();
  expect([...device.stored.files.keys()]).toEqual([]);
});

test('whatever goes wrong, the old pack still answers and the reader is told what happened', async () => {
  const { service, session, device, store, meaning } = await openStore();
  await store.ensureLoaded();
  await store.download('es');
  const sound = await pack('新');
  const wrong = await pack('错', 'fr');
  const wordless = gzipSync(await dictionaryFile([], { lang: 'es', columns: [] }));
  const cut = new Uint8Array(sound.file.subarray(0, 100));
  const list = async (file: Uint8Array, more = {}) => {
    const row = { ...sound.row, size: file.length, sha256: await sha256Hex(new Uint8Array(file)), ...more };
    service.on('GET', listPath, () => succeeded({ packs: [row] }));
    service.disturb(filePath, download(file));
  };
  const refusal = replaced(() => new Response('', { status: 403 }));
  const refuseBoth = () => {
    service.disturb(filePath, refusal);
    service.on('GET', listPath, () => failed(500, 500, ''));
  };
  const cases: [string, () => unknown, string][] = [
    ['another hash', () => list(sound.file, { sha256: 'f'.repeat(64) }), '校验失败，已保留原词包'],
    ['another size', () => list(sound.file, { size: 5 }), '校验失败，已保留原词包'],
    ['cut off', () => list(cut), '词典包解压失败，已保留原词包'],
    ['another language', () => list(wrong.file), '词典文件不完整或语言不匹配'],
    ['no words', () => list(wordless), '词典文件不完整或语言不匹配'],
    ['no connection', () => service.disturb(filePath, lost), '下载失败，请重试'],
    ['refused twice', () => service.disturb(filePath, refusal, 2), '下载失败，请重试'],
    ['no new list', refuseBoth, '词包清单刷新失败，请重试'],
    ['not listed', () => service.on('GET', listPath, () => succeeded({ packs: [] })), '词包清单里没有该语言'],
  ];
  for (const [name, prepare, message] of cases) {
    service.calm();
    await prepare();
    if (name !== 'no new list') await store.refresh();
    await store.download('es');
    expect([name, store.errorFor('es'), await meaning('casa')]).toEqual([name, message, 'n. 房子；家']);
  }

  await list(sound.file);
  await store.refresh();
  service.calm();
  const held = new Held();
  service.disturb(filePath, held.trouble);
  const running = store.download('es');
  await held.arrived;
  service.disturb(
    listPath,
    replaced(() => failed(401, 40100, '')),
  );
  service.accounts.revoke(session.scope.userId!);
  const { epoch } = session;
  await store.refresh();
  expect(session.epoch).toBeGreaterThan(epoch);
  held.release();
  await running;
  expect([...device.stored.files.keys()].sort()).toEqual(['support/dict/es.meta.json', 'support/dict/es.sqlite']);
});

test('an address that is no longer accepted is asked for anew, once', async () => {
  const { service, store, meaning } = await openStore();
  await store.ensureLoaded();
  service.disturb(
    filePath,
    replaced(() => new Response('', { status: 401, headers: { 'x-gateway': '1' } })),
  );
  await store.download('es');
  expect([store.errorFor('es'), await meaning('casa')]).toEqual([undefined, 'n. 房子；家']);
});

test('without a list, a download says so instead of denying the pack, and the next try asks again', async () => {
  const { service, store } = await openStore();
  service.disturb(listPath, lost);
  await store.ensureLoaded();
  await store.download('es');
  expect([store.manifestError, store.errorFor('es')]).toEqual(['词包清单加载失败', '词包清单刷新失败，请重试']);
  await store.ensureLoaded();
  expect([store.manifestError, store.infoFor('es')?.version]).toEqual([undefined, '1']);
});

test.each(['stop', 'fail'] as const)(
  'an update that a "%s" breaks leaves the old pack or the new one',
  async (kind) => {
    const connection = await offeringSmallPack();
    const before = await openStore(connection);
    await before.store.ensureLoaded();
    await before.store.download('es');
    const installed = new Map(before.device.stored.files);
    const { file, row } = await pack('新');
    connection.service.on('GET', listPath, () => succeeded({ packs: [row] }));
    await atEveryStep(kind, async (faults) => {
      const device = new FakeDevice(faults, { files: new Map(installed) });
      const { store, meaning, service } = await openStore(connection, device);
      await store.refresh().catch(() => {});
      service.disturb(filePath, download(file));
      await store.download('es');
      service.calm();
      const { installedVersion } = store.snapshot('es');
      expect([await meaning('casa'), installedVersion]).toEqual(
        installedVersion === '2' ? ['新', '2'] : ['n. 房子；家', '1'],
      );
      expect(store.errorFor('es') === undefined).toBe(installedVersion === '2');

      const after = await openStore(connection, device.restart());
      await after.store.refresh();
      expect(await after.meaning('casa')).toBe(await meaning('casa'));
      expect([...device.stored.files.keys()].sort()).toEqual([...installed.keys()].sort());
    });
  },
);

test('a look at the files that began before an installation ended doesn’t undo it', async () => {
  const { device, store } = await openStore();
  await store.ensureLoaded();
  const { exists } = device.files;
  let goOn = () => {};
  const seen = new Promise<void>((resolve) => {
    device.files.exists = async (root, path) => {
      const found = await exists.call(device.files, root, path);
      if (path !== 'dict/es.sqlite') return found;
      device.files.exists = exists;
      resolve();
      await new Promise<void>((answer) => (goOn = answer));
      return found;
    };
  });
  const looking = store.refresh();
  await seen;
  await store.download('es');
  goOn();
  await looking;
  expect(store.snapshot('es').installed).toBe(true);
});

test('a pack that proves damaged says so, and can be downloaded again', async () => {
  const { device, store, meaning } = await openStore();
  await store.ensureLoaded();
  await store.download('es');
  await device.files.write('support', 'dict/es.sqlite', 'no database');
  await expect(meaning('casa')).rejects.toThrow();
  expect([store.snapshot('es').installed, store.errorFor('es')]).toEqual([false, '词典文件不完整或语言不匹配']);
  await store.download('es');
  expect(await meaning('casa')).toBe('n. 房子；家');
});
