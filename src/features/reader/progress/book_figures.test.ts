import { expect, test, vi } from 'vitest';
import { LocalBookmarkStore } from '../../../data/notes/local_bookmark_store.ts';
import { VocabDraft } from '../../../data/vocab/vocab_draft.ts';
import { setUpSkia } from '../../../skia/testing/skia_in_tests.ts';
import { ReadingApp, until } from '../testing/screen_in_tests.ts';
import { BookFigures } from './book_figures.ts';

setUpSkia();

test('bookmarks, excerpts and notes count together, without those that can’t be read', async () => {
  const app = await ReadingApp.start();
  const { scope, reading, place } = await app.open();
  const { bookKey } = reading;
  await new LocalBookmarkStore(scope, scope.session).add(bookKey, place.cfi, '0%');
  await scope.excerpts.save(bookKey, new VocabDraft({ surface: 'A sentence.', entryType: 'sentence' }));
  for (const body of ['One', 'Two']) await scope.notes.add(bookKey, body, place.cfi, 'A quote');
  const counted = async () => {
    const figures = new BookFigures(reading, scope);
    await until(() => figures.notes !== undefined);
    return figures.notes;
  };

  expect(await counted()).toBe(4);
  vi.spyOn(scope.notes, 'list').mockRejectedValue(new Error('Damaged.'));
  expect(await counted()).toBe(2);
  await app.closeScreens();
});
