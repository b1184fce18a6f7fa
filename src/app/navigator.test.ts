import { beforeEach, expect, test, vi } from 'vitest';
import { HistoryNavigator } from './navigator.ts';
import { FakeBrowser } from './testing/fake_browser.ts';

let browser: FakeBrowser;
let navigator: HistoryNavigator;

const names = () => navigator.routes.filter((route) => !route.closing).map((route) => route.name);
const settled = () => vi.advanceTimersByTimeAsync(1000);

function open(name: string): Promise<string | undefined> {
  return navigator.push<string>(name, () => null);
}

async function pressBack(): Promise<void> {
  browser.history.go(-1);
  await settled();
}

beforeEach(() => {
  vi.useFakeTimers();
  browser = new FakeBrowser();
  navigator = new HistoryNavigator(browser);
  return () => vi.useRealTimers();
});

test('a page opened in the tick in which a sheet closes stays, and Back then closes it', async () => {
  const sheet = open('sheet');
  navigator.top.close('chosen');
  const page = open('page');
  await settled();
  expect(await sheet).toBe('chosen');
  expect(names()).toEqual(['/', 'page']);
  expect(browser.index).toBe(1);
  await pressBack();
  expect(await page).toBeUndefined();
  expect(names()).toEqual(['/']);
  expect([browser.index, browser.left]).toEqual([0, false]);
});

test('Escape takes away a sheet, then what lies on the page, but never the page', () => {
  let isSelecting = true;
  open('page');
  navigator.top.addBackHandler(() => isSelecting && !(isSelecting = false));
  navigator.push('sheet', () => null, { over: true });
  const escape = () => [navigator.escape(), navigator.top.name, isSelecting];
  expect(escape()).toEqual([true, 'page', true]);
  expect(escape()).toEqual([true, 'page', false]);
  expect(escape()).toEqual([false, 'page', false]);
});

test('whatever is opened and closed in one tick, the history ends as deep as the stack', async () => {
  open('a');
  open('b');
  open('c');
  navigator.top.close();
  navigator.top.close();
  open('d');
  navigator.popToFirst();
  open('e');
  open('f');
  await settled();
  expect(names()).toEqual(['/', 'e', 'f']);
  expect(browser.index).toBe(2);
  expect(navigator.routes.length).toBe(3);
});

test('Back pressed while a step is under way closes one more thing', async () => {
  open('a');
  open('b');
  open('c');
  navigator.top.close();
  await pressBack();
  expect(names()).toEqual(['/', 'a']);
  await pressBack();
  expect([names(), browser.index, browser.left]).toEqual([['/'], 0, false]);
});

test('a layer that deals with Back itself stays, and the next press reaches it again', async () => {
  open('reader');
  let panels = 1;
  navigator.top.addBackHandler(() => panels-- > 0);
  await pressBack();
  expect(names()).toEqual(['/', 'reader']);
  expect(browser.index).toBe(1);
  await pressBack();
  expect(names()).toEqual(['/']);
});

test('the first page is asked about Back for as long as it wants to be; then Back leaves the app', async () => {
  browser.tap();
  const handler = vi.fn(() => (stop(), true));
  const stop = navigator.top.addBackHandler(handler);
  await pressBack();
  expect([handler.mock.calls.length, browser.index, browser.left]).toEqual([1, 0, false]);
  await pressBack();
  expect(browser.left).toBe(true);
});

test.each([1, 2, 5])('after %i refusals without a tap, the browser’s own Back still closes the page', async (count) => {
  browser.tap();
  open('reader');
  let refusals = count;
  navigator.top.addBackHandler(() => refusals-- > 0);
  for (let press = 0; press <= count; press++) {
    expect(names()).toEqual(['/', 'reader']);
    browser.pressBack();
    await settled();
  }
  expect([names(), browser.index, browser.left]).toEqual([['/'], 0, false]);
});

test('a question that Back brings up is closed by the next Back, again and again', async () => {
  browser.tap();
  open('editor');
  navigator.top.addBackHandler(() => Boolean(open('discard?')));
  for (const top of ['discard?', 'editor', 'discard?', 'editor']) {
    browser.pressBack();
    await settled();
    expect([navigator.top.name, browser.left]).toEqual([top, false]);
  }
});

test('a press of Back that skips entries closes one thing only', async () => {
  open('reader');
  open('dialog');
  browser.history.go(-2);
  await settled();
  expect(names()).toEqual(['/', 'reader']);
  expect(browser.index).toBe(1);
});

test('a page can be removed from below others, and Forward does not bring a closed one back', async () => {
  const login = open('login');
  open('verify');
  navigator.routes[1]!.close('done');
  expect(names()).toEqual(['/', 'verify']);
  expect(await login).toBe('done');
  await settled();
  await pressBack();
  expect(names()).toEqual(['/']);
  browser.history.go(1);
  await settled();
  expect(names()).toEqual(['/']);
  expect(browser.index).toBe(0);
});

test('after a reload the history returns to the first entry', async () => {
  open('a');
  open('b');
  navigator.dispose();
  navigator = new HistoryNavigator(browser);
  const page = open('c');
  await settled();
  expect(browser.index).toBe(1);
  await pressBack();
  await page;
  expect([names(), browser.index]).toEqual([['/'], 0]);
});
