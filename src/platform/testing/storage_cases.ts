import type { DeviceStorage } from '../storage/device_storage.ts';

/** What every device storage does, the browser's and the fake. `restart` opens it again, as the next start does. */
export interface StorageCase {
  readonly name: string;
  run(device: DeviceStorage, restart: () => Promise<DeviceStorage>): Promise<unknown>;
  readonly expected: unknown;
}

const failure = (work: Promise<unknown>) =>
  work.then(
    () => 'done',
    (error: Error) => error.name,
  );

async function* chunks(...texts: string[]): AsyncIterable<Uint8Array> {
  for (const text of texts) {
    if (text === 'broken') throw new RangeError();
    yield new TextEncoder().encode(text);
  }
}

export const storageCases: readonly StorageCase[] = [
  {
    name: 'preferences of every type outlive a restart, the last of several writes holds, removed ones are gone',
    async run({ preferences }, restart) {
      const list = ['a'];
      const writes = [preferences.setAll({ text: 't', number: 1.5, flag: false, list, gone: 1 })];
      list.push('later');
      for (let n = 0; n < 20; n++) writes.push(preferences.set('number', n));
      writes.push(preferences.remove('gone'));
      const atOnce = preferences.getNumber('number');
      await Promise.all(writes);
      const after = (await restart()).preferences;
      return [
        atOnce,
        after.keys(),
        after.get('list'),
        after.getBool('flag'),
        after.getNumber('number'),
        after.getNumber('text'),
      ];
    },
    expected: [19, ['flag', 'list', 'number', 'text'], ['a'], false, 19, undefined],
  },
  {
    name: 'changes stored together are refused together',
    async run({ preferences }, restart) {
      await preferences.set('a', 'old');
      const refused = await failure(preferences.setAll({ a: 'new', b: (() => {}) as never }));
      const after = (await restart()).preferences;
      return [refused, after.keys(), after.get('a')];
    },
    expected: ['DataCloneError', ['a'], 'old'],
  },
  {
    name: 'thousands of preferences keep their last values through many starts',
    async run(device, restart) {
      const expected: Record<string, number | string> = {};
      let { preferences } = device;
      for (let start = 1; start <= 4; start++) {
        const changes: Record<string, number | string | undefined> = {};
        for (let n = start; n < 600; n += start) {
          changes[`key ${n}`] = n % 7 === start ? undefined : `${start} ${'x'.repeat(n * 5)}`;
        }
        for (const [key, value] of Object.entries(changes)) {
          if (value === undefined) delete expected[key];
          else expected[key] = value;
        }
        await preferences.setAll(changes);
        ({ preferences } = await restart());
      }
      const after = (await restart()).preferences;
      const differs = Object.entries(expected).filter(([key, value]) => after.get(key) !== value);
      return [differs.length, after.keys().length === Object.keys(expected).length];
    },
    expected: [0, true],
  },
  {
    name: 'records are found by the beginning of their keys, in the order of the keys, however many there are',
    async run({ records }, restart) {
      const keys = Array.from({ length: 70 }, (_, i) => `notes.1.${String(i).padStart(2, '0')}`);
      await records.setAll({
        'notes.10.a': 'other',
        ...Object.fromEntries(keys.toReversed().map((key) => [key, `${key}密`])),
      });
      await records.setAll({ 'notes.1.00': undefined, 'notes.1.69': 'last' });
      const refused = await failure(records.setAll({ 'notes.10.a': 'new', b: (() => {}) as never }));
      const after = (await restart()).records;
      const found = [];
      for await (const [key, text] of after.find('notes.1.')) found.push(`${key}=${text}`);
      const single = await after.getAll(['b', 'notes.10.a', 'notes.1.69']);
      return [
        found.length,
        found[0],
        found.at(-1),
        refused,
        single,
        await after.get('notes.10.a'),
        (await after.keys()).length,
      ];
    },
    expected: [
      69,
      'notes.1.01=notes.1.01密',
      'notes.1.69=last',
      'DataCloneError',
      [undefined, 'other', 'last'],
      'other',
      70,
    ],
  },
  {
    name: 'files are written, listed, moved and removed with their folders',
    async run({ files }, restart) {
      await files.write('documents', 'books/a.epub', new Uint8Array([0, 1, 2, 3, 4]).subarray(1, 4));
      await files.write('documents', 'books/b.epub', new Blob(['bb']));
      await files.write('documents', 'books/covers/a', chunks('c', 'ö'));
      await files.rename('documents', 'books/a.epub', 'books/b.epub');
      await files.write('temporary', 'x', 'x');
      const after = (await restart()).files;
      const found = [
        await after.list('documents', ''),
        await after.list('documents', 'books'),
        await after.readText('documents', 'books/covers/a'),
        [...(await after.read('documents', 'books/b.epub'))],
        await after.length('documents', 'books/a.epub'),
        await after.exists('documents', 'books'),
      ];
      await after.remove('documents', 'books');
      await after.remove('documents', 'books');
      return [...found, await after.list('documents', 'books'), await after.exists('documents', 'books/covers/a')];
    },
    expected: [['books'], ['b.epub', 'covers'], 'cö', [1, 2, 3], undefined, false, [], false],
  },
  {
    name: 'a write that breaks off leaves the old file, and of several writes the last call holds',
    async run({ files }) {
      await files.write('support', 'f', 'old');
      const broken = await failure(files.write('support', 'f', chunks('new', 'broken')));
      const old = await files.readText('support', 'f');
      await Promise.all([files.write('support', 'f', chunks('1', '2', '3')), files.write('support', 'f', 'last')]);
      return [broken, old, await files.readText('support', 'f'), await files.list('support', '')];
    },
    expected: ['RangeError', 'old', 'last', ['f']],
  },
  {
    name: 'missing files and paths that leave their root are refused',
    run: async ({ files }) => [
      await failure(files.read('documents', 'none/at/all')),
      await failure(files.rename('documents', 'none', 'other')),
      await failure((async () => files.write('documents', '../support/f', ''))()),
      await failure(files.readText('documents', 'a//b')),
    ],
    expected: ['NotFoundError', 'NotFoundError', 'TypeError', 'TypeError'],
  },
  {
    name: 'secrets outlive a restart',
    async run({ secureStorage }, restart) {
      await secureStorage.write('token', '密');
      await secureStorage.write('gone', 'x');
      await secureStorage.remove('gone');
      const after = (await restart()).secureStorage;
      return [await after.read('token'), await after.read('gone')];
    },
    expected: ['密', undefined],
  },
];
