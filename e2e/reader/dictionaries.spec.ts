import type { AddressInfo } from 'node:net';
import { preview } from 'vite';
import { expect, test } from '../testing/app.ts';

test.use({ serviceWorkers: 'allow' });

const testPage = 'e2e/pages/dictionaries.html';
const ready = () => 'dictionaryTools' in window;

test('once the app is installed, words have their meanings without a network, at once @timing', async ({
  page,
  baseURL,
}) => {
  const server = await preview({
    logLevel: 'silent',
    build: { outDir: `node_modules/.cache/vuna/e2e-${new URL(baseURL!).port}` },
    preview: { host: 'localhost', port: 0 },
  });
  const address = `http://localhost:${(server.httpServer.address() as AddressInfo).port}/`;
  await page.goto(address);
  await page.getByTestId('privacy-accept').click();
  await page.waitForFunction(() => navigator.serviceWorker.controller !== null);
  await page.goto(`${address}${testPage}`);
  await page.waitForFunction(ready);
  await server.close();

  const seen = await page.evaluate(async () => {
    const { DictRouter, openDeviceStorage } = window.dictionaryTools;
    const { files } = await openDeviceStorage();
    const dictionary = (await new DictRouter(files).openForLanguage('en'))!;
    const times: number[] = [];
    const meanings: string[] = [];
    for (const word of 'Prince went left don’t prince’s colour March cloud Although rode'.split(' ')) {
      const start = performance.now();
      meanings.push((await dictionary.lookup(word))!.translation.split('；')[0]!);
      times.push(performance.now() - start);
    }
    // A busy machine may hold up some of them.
    return { meanings, first: times[0]!, usual: times.sort((a, b) => a - b)[2]! };
  });
  expect(seen.meanings.slice(0, 5)).toEqual(['n. 王子', 'v. 去', 'v. 离开', '不要', 'n. 王子']);
  expect(seen.first).toBeLessThan(100);
  expect(seen.usual).toBeLessThan(5);
});

test('an open pack is replaced and removed, and look-ups follow', async ({ page }) => {
  await page.goto(`/${testPage}`);
  await page.waitForFunction(ready);
  const seen = await page.evaluate(async () => {
    const { DictRouter, dictionaryFile, openDeviceStorage } = window.dictionaryTools;
    const { files } = await openDeviceStorage();
    const router = new DictRouter(files);
    const install = async (translation: string) => {
      const file = await dictionaryFile([{ word: 'casa', translation }], { lang: 'es' });
      await files.write('support', 'incoming', file);
      await router.installFromFile('es', 'incoming');
    };
    await install('旧');
    const dictionary = (await router.openForLanguage('es'))!;
    const meaning = () =>
      dictionary.lookup('casa').then(
        (entry) => entry?.translation,
        () => 'failed',
      );
    const old = await meaning();
    const [, during] = await Promise.all([install('新'), meaning()]);
    const next = await meaning();
    await router.removeInstalled('es');
    return [old, during, next, await meaning(), await router.openForLanguage('es')];
  });
  expect(seen).toEqual(['旧', '旧', '新', 'failed', undefined]);
});
