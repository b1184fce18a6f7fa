import { expect, onTestFinished, test, vi } from 'vitest';
import { Held, lost } from '../../../service/trouble.ts';
import type { AppEdition } from '../../app/edition.ts';
import { startServices } from '../../app/testing/app_in_tests.ts';
import { FakeViewContext } from '../../app/testing/fake_view_context.ts';
import { bookToImport, expectSoundFiles, openLocalLibrary } from '../../data/library/testing/library_in_tests.ts';
import { FakeDevice } from '../../platform/testing/fake_device.ts';
import { deleteGroup } from './groups/group_edits.ts';
import { ShelfScreen } from './shelf_screen.ts';

vi.spyOn(console, 'debug').mockImplementation(() => {});

/** A shelf with two imported books beside the user guide; in the catalogue also two that aren't on the device. */
async function openShelf(edition: AppEdition = 'reader') {
  const device = new FakeDevice();
  const { scope, service } = await startServices(edition, device);
  const { library } = scope;
  const emma = (await library.importFile(await bookToImport('Emma'))).id;
  const persuasion = (await library.importFile(await bookToImport('Persuasion'))).id;
  for (const bookId of ['101', '102']) await library.addToShelf(bookId);
  const context = new FakeViewContext('english', scope);
  const open = (groupId?: string) => {
    const screen = new ShelfScreen(context, groupId);
    onTestFinished(() => screen.dispose());
    return screen;
  };
  const screen = open();
  const fillDevice = () => vi.spyOn(device.preferences, 'setAll').mockRejectedValue(new Error('full'));
  const answer = async (name: string, result: unknown) => (await context.layer(name)).close(result);
  const { contents, actions } = screen;
  const { selection } = contents;
  const parts = { screen, contents, actions, selection };
  return { ...parts, device, scope, service, library, context, emma, persuasion, open, fillDevice, answer };
}

test.each([
  ['pin', 'pinnedAt', 'Pinned', 'Unpinned'],
  ['finish', 'finishedAt', 'Marked as finished', 'Marked as unfinished'],
] as const)('"%s" marks a mixed selection, and undoes one that is marked throughout', async (action, mark, ...said) => {
  const { actions, selection, library, context, emma, persuasion } = await openShelf();
  const run = async (...ids: string[]) => {
    selection.select(ids);
    await actions[action]();
    expect(selection.active).toBe(false);
    return [library.books.filter((book) => book[mark]).length, context.toast];
  };
  expect(await run(emma)).toEqual([1, said[0]]);
  expect(await run(emma, persuasion)).toEqual([2, said[0]]);
  expect(await run(emma, persuasion)).toEqual([0, said[1]]);
});

test('a covered shelf reads nothing at page turns, and catches up with books, sort and selection', async () => {
  const { contents, selection, library, open, emma, persuasion } = await openShelf();
  selection.select([emma, persuasion]);
  const release = contents.hold();
  const { revision } = contents;
  await library.updateProgress(emma, '/6/2', 0.5);
  await library.removeFromShelf(persuasion);
  open().contents.changeSort('progress');
  expect(contents.revision).toBe(revision);
  release();
  expect([contents.activeSort, contents.visibleBooks[0]!.fraction, selection.ids]).toEqual(['progress', 0.5, [emma]]);
  contents.changeSort('level');
  expect(contents.activeSort).toBe('default');
});

test.each([
  ['groupTo', 'group-dialog', 'Could not save the group. Try again.'],
  ['remove', 'shelf-delete-dialog', 'Could not remove the book. Try again.'],
] as const)('on a full device "%s" says so, and books and selection stay', async (action, dialog, message) => {
  const { actions, selection, library, context, device, emma, persuasion, fillDevice, answer } = await openShelf();
  const group = await library.createGroup('Austen');
  const before = library.books;
  selection.select([emma, persuasion]);
  const full = fillDevice();
  await Promise.all([actions[action](), answer(dialog, action === 'remove' || { groupId: group.id })]);
  expect([context.toast, selection.ids, library.books]).toEqual([message, [emma, persuasion], before]);

  full.mockRestore();
  await library.pin(emma);
  await expectSoundFiles(library, device);
  const next = await openLocalLibrary(device.restart());
  expect(next.books.map(({ id, groupId }) => [id, groupId])).toEqual(before.map(({ id }) => [id, undefined]));
  next.dispose();
});

test('the page of a group whose deletion is refused never sees it gone', async () => {
  const { library, context, open, fillDevice, answer } = await openShelf();
  const group = await library.createGroup('Austen');
  const page = open(group.id);
  const seen = new Set<string | undefined>();
  page.contents.addListener(() => seen.add(page.contents.group?.name));
  const full = fillDevice();
  await Promise.all([deleteGroup(page, group), answer('dialog', true)]);
  expect([[...seen], context.toast]).toEqual([['Austen'], 'Could not save the group. Try again.']);
  full.mockRestore();
  await Promise.all([deleteGroup(page, group), answer('dialog', true)]);
  expect(page.contents.group).toBeUndefined();
});

test('a removed book leaves the page while the service still keeps it waiting', async () => {
  const { actions, contents, selection, service } = await openShelf('catalog');
  const batch = new Held();
  service.disturb('/api/app/v1/shelf/ops', batch.trouble);
  selection.select(['srv_101']);
  const removing = actions.remove();
  await batch.arrived;
  await expect.poll(() => contents.visibleBooks.map(({ id }) => id), { timeout: 3000 }).not.toContain('srv_101');
  batch.release();
  await removing;
});

test('a group made offline is still the same once the service has named it', async () => {
  const { actions, selection, library, service, context, open, answer } = await openShelf('catalog');
  service.disturb('/api/app/v1/shelf/groups', lost, 99);
  const { id } = await library.createGroup('Tales');
  const page = open(id);
  service.calm();
  await library.sync();
  expect(library.groups[0]!.id).not.toBe(id);
  selection.select(['srv_101']);
  await Promise.all([actions.groupTo(), answer('group-dialog', { groupId: id })]);
  expect([context.toast, page.contents.group?.name, page.contents.count]).toEqual(['Moved to “Tales”', 'Tales', 1]);
});

test('no book moves into a group that went while the dialog was open', async () => {
  const { actions, selection, library, context, answer } = await openShelf('catalog');
  const { id } = await library.createGroup('Tales');
  selection.select(['srv_101']);
  const moving = actions.groupTo();
  await library.deleteGroup(id);
  await Promise.all([moving, answer('group-dialog', { groupId: id })]);
  expect([context.toast, library.byId('srv_101')!.groupId]).toEqual(['Group not found.', undefined]);
});

test.each([
  ['stays', '/reader'],
  ['has opened another page', '/other'],
  ['has changed the tab', '/'],
])('a book tapped twice is downloaded once, and opens only if the reader %s', async (_, top) => {
  const { screen, library, service, context } = await openShelf('catalog');
  const file = new Held();
  service.disturb('/api/app/v1/books/101/file', file.trouble);
  const book = library.byId('srv_101')!;
  const first = screen.onBookTap(book);
  await file.arrived;
  await screen.onBookTap(book);
  expect(screen.downloads.progressOf('101')).toBe(0);
  if (top === '/other') void context.navigator.push(top, () => null);
  if (top === '/') context.navigator.showTab('tab-me');
  file.release();
  await first;
  expect([context.navigator.top.name, screen.downloads.progressOf('101')]).toEqual([top, undefined]);
  expect(library.byId('srv_101')!.downloaded).toBe(true);
});

test('a download that fails doesn’t stop the others', async () => {
  const { screen, actions, selection, library, service, context, emma } = await openShelf('catalog');
  service.disturb('/api/app/v1/books/101', lost, 99);
  selection.select(['srv_101', emma, 'srv_102']);
  await actions.download();
  expect([context.toast, selection.active]).toEqual(['Downloaded 1 book', false]);
  await screen.onBookTap(library.byId('srv_101')!);
  expect(context.toast).toBe('This book has not been downloaded. Connect to the internet and try again.');
});

test('a book is shared with its description; a device that can’t share says so', async () => {
  const { actions, selection, context } = await openShelf('catalog');
  selection.select(['srv_101']);
  await actions.share();
  expect(context.toast).toBe('Sharing is not available on this device.');
  const share = vi.fn<(data: ShareData) => void>();
  vi.stubGlobal('navigator', { share });
  selection.select(['srv_101']);
  await actions.share();
  expect(share.mock.calls[0]![0].text).toMatch(/^.+ — Read originals on Vuna\n.+\n.+\/download$/);
});

test.each(['pin', 'finish', 'remove'] as const)('"%s" on a full device says that it is not saved', async (action) => {
  const { actions, selection, context, emma, fillDevice } = await openShelf('catalog');
  const full = fillDevice();
  selection.select(['srv_101']);
  await actions[action]();
  expect(context.toast).toBe('Changed, but not saved on this device.');
  full.mockRestore();
  selection.select([emma]);
  await actions.pin();
  expect(context.toast).toBe('Pinned');
});
