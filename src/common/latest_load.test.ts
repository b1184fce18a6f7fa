import { expect, test } from 'vitest';
import { LatestLoad } from './latest_load.ts';

const failure = new Error('lost');
const after = (delay: number, value: string | Error) => () =>
  new Promise<string>((resolve, reject) =>
    setTimeout(() => (value instanceof Error ? reject(value) : resolve(value)), delay),
  );

test.each(['old', failure])('a load that was overtaken changes nothing when it ends with %s', async (late) => {
  const load = new LatestLoad<string>();
  const outcomes = await Promise.all([load.load(after(10, late)), load.load(after(0, 'new'))]);
  expect([outcomes, load.value, load.failure, load.loading]).toEqual([
    ['overtaken', 'loaded'],
    'new',
    undefined,
    false,
  ]);
});

test("what shows outlives a reload and its failure, but never stands under another owner's name", async () => {
  const load = new LatestLoad<string>();
  await load.load(after(0, 'hers'), 'she');
  expect(await load.load(after(0, failure), 'she')).toBe('failed');
  expect([load.value, load.failure, load.error]).toEqual(['hers', failure, undefined]);
  const his = load.load(after(0, failure), 'he');
  expect([load.value, load.failure]).toEqual([undefined, undefined]);
  await his;
  expect(load.error).toBe(failure);
});

test('a value that is set is not undone by a load that began before', async () => {
  const load = new LatestLoad<string>();
  const loading = load.load(after(0, 'before the deletion'));
  load.set('after it');
  await loading;
  expect(load.value).toBe('after it');
});

test('what a load shows meanwhile stays when it fails, and is dropped once it is overtaken', async () => {
  const latest = new LatestLoad<string>();
  let show: (value: string) => void = () => {};
  await latest.load(async (_, showMeanwhile) => {
    (show = showMeanwhile)('stored');
    throw new Error('Offline');
  });
  expect([latest.value, latest.error]).toEqual(['stored', undefined]);
  latest.set('newer');
  show('late');
  expect([latest.value, latest.loading]).toEqual(['newer', false]);
});
