/*
 * Tries the actions on a whole book in a running test app, with a catalogue book that is not on
 * the shelf at first. Results are read from the library and from the last toast.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { whileTimePasses } from '../../../engine/reader/testing/reader_in_tests.ts';
import { setUpSkia } from '../../../skia/testing/skia_in_tests.ts';
import { ReadingApp } from '../testing/screen_in_tests.ts';
import type { BookActions } from './book_actions.ts';

setUpSkia();

let app: ReadingApp;
let actions: BookActions;
beforeEach(async () => {
  app = await ReadingApp.start('catalog');
  actions = (await app.open({ book: app.catalogBook })).bookActions;
});
afterEach(() => app.closeScreens());

test('the shelf button takes one press at a time, both ways, and tells of a failure', async () => {
  // The second call starts while the first still waits, and has to do nothing.
  await whileTimePasses(Promise.all([actions.toggleShelf(), actions.toggleShelf()]));
  expect([actions.onShelf, app.context.toast]).toEqual([true, 'Added to bookshelf']);
  vi.spyOn(app.scope.library, 'removeFromShelf').mockRejectedValueOnce(new Error('Full.'));
  await actions.toggleShelf();
  expect(app.context.toast).toMatch(/remove. Try again later/);
  // Succeeds only if the failure before it left the book on the shelf and released the button.
  await whileTimePasses(actions.toggleShelf());
  expect([actions.onShelf, app.context.toast]).toEqual([false, 'Removed from bookshelf']);
});

test('a book goes on the shelf with its list, and not when none is chosen; a list that is gone is a failure', async () => {
  const { library } = app.scope;
  // Choosing nothing must stay silent: no shelving and no toast.
  await actions.addToList(async () => undefined);
  expect([actions.onShelf, app.context.toast]).toEqual([false, '']);
  const { id } = await whileTimePasses(library.createGroup('Winter'));
  await whileTimePasses(actions.addToList(async () => ({ groupId: id })));
  // The group is looked up again, as `addToList` does, because its id may have changed since it
  // was created.
  expect(library.byBookId('102')).toMatchObject({ onShelf: true, groupId: library.group(id)!.id });
  expect(app.context.toast).toBe('Added to list');
  await whileTimePasses(actions.addToList(async () => ({ groupId: 'gone' })));
  expect(app.context.toast).toMatch(/add to list/);
});

test('a book that the library no longer lists is shared all the same, within the tap', () => {
  const share = vi.fn(async () => {});
  vi.stubGlobal('navigator', { share });
  vi.spyOn(app.scope.library, 'byId').mockReturnValue(undefined);
  vi.spyOn(app.scope.library, 'byBookId').mockReturnValue(undefined);
  // Nothing is awaited before the expectation, so the share has to start synchronously; browsers
  // allow it only during a user's action.
  actions.share();
  expect(share).toHaveBeenCalledWith({ text: expect.stringMatching(/^《Story》.*在 Vuna 读原著/) });
});
