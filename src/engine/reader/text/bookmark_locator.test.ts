import { afterEach, beforeEach, expect, test } from 'vitest';
import { setUpSkia } from '../../../skia/testing/skia_in_tests.ts';
import { testBook } from '../../book/testing/test_book.ts';
import { ReaderSettings } from '../../settings/reader_settings.ts';
import { TestReader } from '../testing/reader_in_tests.ts';

setUpSkia();

let reader: TestReader;
beforeEach(() => void (reader = new TestReader()));
afterEach(() => reader.engine.dispose());

const snippet = () => reader.engine.bookmarkPageSnippet(reader.engine.presentLocation!.cfi);

test('a snippet is the first text as it is read', async () => {
  await reader.open(testBook(['<hr/><p>&#160;</p><p>sea<br/>And a&#173;way</p><p>More</p>']));
  expect(snippet()).toMatch(/^sea\sAnd away$/);
});

test('in scrolled text a snippet begins with the first line on view, where its bookmark shows', async () => {
  const { engine } = reader;
  const words = Array.from({ length: 900 }, (_, i) => `w${i}`).join(' ');
  engine.applySettings(new ReaderSettings({ pageMode: 'scroll' }));
  await reader.open(testBook([`<p>${words}</p>`]));
  await reader.settle();
  for (let offset = 100; offset < 1500; offset += 37) {
    engine.scrollTo(offset);
    expect(reader.text.slice(0, 60)).toContain(snippet()!.split(' ').slice(0, 2).join(''));
    expect(engine.isCfiVisible(engine.presentLocation!.cfi)).toBe(true);
  }
});
