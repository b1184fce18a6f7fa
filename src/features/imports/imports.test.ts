/*
 * Takes both ways into the library, a picked file and a handed-over one, through services started
 * on a fake device, with the test answering in the reader's place. openApp gives each test its own
 * app and the helpers to act on it: pick imports and answers dialogs, changeAccount replaces the
 * owner, handOver plays the host app. The tests then compare the shelf, the toast, the busy flag
 * and the files still kept.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import type { AppEdition } from '../../app/edition.ts';
import { startServices } from '../../app/testing/app_in_tests.ts';
import { FakeViewContext } from '../../app/testing/fake_view_context.ts';
import type { BookFile } from '../../data/import/book_file.ts';
import { ExternalBookIntake, IncomingBookFile } from '../../data/import/external_book_intake.ts';
import { bookToImport, expectSoundFiles } from '../../data/library/testing/library_in_tests.ts';
import { appLifecycle } from '../../platform/app_lifecycle.ts';
import { FakeDevice } from '../../platform/testing/fake_device.ts';
import { confirmAndImportBook } from './confirm_and_import_book.ts';
import { ExternalImportHost } from './external_import_host.ts';
import { bookImportSessionBusy } from './import_session.ts';
import { ReceivedBook } from './received_book.ts';
import { showReceivedBookDialog } from './received_book_dialog.tsx';

vi.spyOn(console, 'debug').mockImplementation(() => {});
// Only the reading of a file is replaced. Its path goes into the text, so a.txt and b.txt differ
// in content and neither passes for a duplicate of the other.
vi.mock('../../platform/handed_over_files.ts', async (original) => ({
  ...(await original<object>()),
  readHandedOverFile: async (path: string) => new Blob([`The story of ${path}.`]),
}));
// The real dialog still runs; its calls are merely recorded, for outcome to read.
vi.mock('./received_book_dialog.tsx', { spy: true });

const story: BookFile = { bytes: new Blob(['Once upon a time.']), fileName: 'Story.txt' };
/**
 * Unlike anything in the story, so that a match proves the reader's answers were stored.
 */
const details = { title: 'Mine', author: 'Me', lang: 'fr' };

async function openApp(edition: AppEdition = 'reader') {
  const device = new FakeDevice();
  const { scope, service } = await startServices(edition, device);
  const { library } = scope;
  const context = new FakeViewContext('english', scope);
  return {
    ...{ device, scope, library, context },
    // Leaves out one author's books, so that the list holds what a test brought in.
    titles: () => library.books.filter(({ author }) => author !== 'Vuna').map(({ title }) => title),
    // The answers are given in the order of their keys, each once its dialog is there; undefined
    // cancels. With {} the test closes the dialogs itself.
    async pick(file: BookFile, answers: Readonly<Record<string, unknown>> = { 'import-dialog': details }) {
      const importing = confirmAndImportBook(context, file, library.stamp());
      for (const [name, answer] of Object.entries(answers)) (await context.layer(name)).close(answer);
      return importing;
    },
    async changeAccount() {
      const isSame = library.stamp();
      service.accounts.revoke(library.ownerId!);
      await library.sync();
      // The old stamp must have lapsed and the new owner's library be restored before a test goes
      // on.
      await vi.waitFor(() => expect([isSame(), library.isRestored]).toEqual([false, true]));
    },
    /** Gives the names of the files that the host app still keeps. */
    handOver(...names: string[]) {
      const kept = new Set(names);
      // Calls other than takePending remove their path from kept, so its size tells how many files
      // have not been discarded.
      const invoke = async (method: string, args: unknown) =>
        method === 'takePending'
          ? names.map((name) => ({ id: name, name, path: name }))
          : kept.delete((args as { path: string }).path);
      // Animation frames become timers, which fire without anything being drawn.
      vi.stubGlobal('requestAnimationFrame', setTimeout).stubGlobal('cancelAnimationFrame', clearTimeout);
      const host = new ExternalImportHost(context, new ExternalBookIntake({ invoke, setHandler() {} }));
      // The lifecycle and the busy flag outlive a test, so its host must stop listening to them.
      onTestFinished(() => host.dispose());
      return kept;
    },
  };
}

const soon = (check: () => void) => vi.waitFor(check, { timeout: 10_000, interval: 5 });

/** What the newest dialog for a handed-over file comes to show. */
async function outcome() {
  // The dialog's second argument carries the attempt, which has to settle before its result is
  // read.
  const received = vi.mocked(showReceivedBookDialog).mock.lastCall![1];
  await received.attempt;
  return received.result!;
}

test('a book is stored as the reader confirmed it, and known again until its file is gone', async () => {
  const { pick, titles, device } = await openApp();
  const first = (await pick(story))!;
  expect(first).toMatchObject(details);
  expect(await pick(story, { 'already-imported-dialog': 'continue' })).toMatchObject({ id: first.id });
  expect(await pick(story, { 'already-imported-dialog': undefined })).toBeUndefined();
  expect(titles()).toEqual(['Mine']);
  // The digest is still recorded, but it counts only while the file exists, so the same story is
  // stored anew under another id.
  await device.files.remove('documents', first.relPath);
  expect((await pick(story))!.id).not.toBe(first.id);
});

test.each([
  ['opens wherever the reader has confirmed it', 'tab-me', true],
  ['stays on the shelf when they have gone elsewhere while it was stored', 'tab-learning', false],
])('a book %s', async (_, tabWhileStored, opens) => {
  const { pick, titles, context, device } = await openApp();
  const importing = pick(story, {});
  context.navigator.showTab('tab-me');
  const write = device.files.write.bind(device.files);
  // Puts the move between the reading of the place and the end of storing. The earlier move to
  // tab-me came before that reading and doesn't count; staying on tab-me lets the book open, and
  // tab-learning keeps it on the shelf.
  device.files.write = (...args) => {
    context.navigator.showTab(tabWhileStored);
    return write(...args);
  };
  (await context.layer('import-dialog')).close(details);
  expect([(await importing) !== undefined, titles()]).toEqual([opens, ['Mine']]);
});

test('a book without a digest is known by its stored file, also when the record is damaged', async () => {
  const { pick, library, device } = await openApp();
  const emma = await bookToImport('Emma');
  // Called directly, so no digest is recorded.
  const { id } = await library.importFile(emma);
  // Half an object can't be decoded and counts as an empty record, which leaves the search to
  // length and hash.
  await device.preferences.set('vuna.import.sha256.v1', '{');
  expect(await pick(emma, { 'already-imported-dialog': 'continue' })).toMatchObject({ id });
  // Of equal length, so the length doesn't rule it out and only the hash tells the two apart.
  const ofSameLength = await bookToImport('Emmy');
  expect(ofSameLength.bytes.size).toBe(emma.bytes.size);
  expect((await pick(ofSameLength))!.id).not.toBe(id);
});

test('whichever write is refused, the book is there and opens, or a toast says that it isn’t', async () => {
  const outcomes = new Set<boolean>();
  for (let refused = 1; refused <= 4; refused++) {
    const { pick, titles, library, device, context } = await openApp();
    let writes = 0;
    // Files and preferences share one counter, and only the write whose number is refused fails.
    // In the third round, writes 1 and 2 pass, 3 is rejected and later ones pass again.
    const full = <A extends unknown[]>(write: (...args: A) => Promise<void>) => {
      return (...args: A) => (++writes === refused ? Promise.reject(new Error('full')) : write(...args));
    };
    device.files.write = full(device.files.write.bind(device.files));
    device.preferences.setAll = full(device.preferences.setAll.bind(device.preferences));
    const book = await pick(await bookToImport('Emma'));
    expect([titles(), context.toast]).toEqual(book ? [['Mine'], ''] : [[], 'Import failed. Try again.']);
    await expectSoundFiles(library, device);
    outcomes.add(book !== undefined);
  }
  // Both endings must have occurred. A refused digest, for one, is only logged, and the book still
  // opens.
  expect(outcomes.size).toBe(2);
});

test('one import at a time; one that the account’s change overtakes ends without a word', async () => {
  const { pick, titles, context, changeAccount } = await openApp('catalog');
  const first = pick(story, {});
  const dialog = await context.layer('import-dialog');
  // Refused at the busy flag, before a dialog of its own could open.
  expect(await pick(story, {})).toBeUndefined();
  const refusal = 'Another book is being imported. Try again shortly.';
  expect(context.toast).toBe(refusal);
  await changeAccount();
  dialog.close(details);
  expect([await first, titles(), bookImportSessionBusy.value]).toEqual([undefined, [], false]);
  // The earlier refusal may still show or have gone; other words would come from the overtaken
  // import.
  expect(['', refusal]).toContain(context.toast);
});

test('handed-over files wait for the reader and come one by one, also while one of them is read', async () => {
  const { handOver, titles, context } = await openApp();
  appLifecycle.value = 'hidden';
  const kept = handOver('a.txt', 'b.txt');
  // Time enough for a frame to fire, had the hidden app let one be scheduled.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(bookImportSessionBusy.value).toBe(false);
  appLifecycle.value = 'resumed';
  for (const count of [1, 2]) {
    const dialog = await context.layer('/received-book');
    const { book } = await outcome();
    // The first round expects 1 title and 2 files, the second 2 and 1: a book is stored while its
    // dialog is open, and its file is discarded only afterwards.
    expect([titles().length, kept.size]).toEqual([count, 3 - count]);
    dialog.close(book);
  }
  await soon(() => expect([kept.size, bookImportSessionBusy.value]).toEqual([0, false]));
  // Both dialogs were closed with a book, yet one reader is left open.
  expect(context.navigator.routes.filter(({ closing }) => !closing).map(({ name }) => name)).toEqual(['/', '/reader']);
});

test('a text whose account changes as it is stored comes again, and is there once', async () => {
  const { handOver, titles, library, context, changeAccount } = await openApp('catalog');
  const importFile = library.importFile.bind(library);
  const changed = new Promise<void>((resolve) => {
    // Changes the account once the book is stored but before importFile returns. Only the first
    // call does so; the next one is the real method.
    vi.spyOn(library, 'importFile').mockImplementationOnce(async (choice) => {
      const book = await importFile(choice);
      await changeAccount();
      resolve();
      return book;
    });
  });
  const kept = handOver('a.txt');
  const dialog = await context.layer('/received-book');
  await changed;
  dialog.close();
  // The overtaken file was put back and comes again. The book is now found as existing, so its
  // title is there once, and the file is kept until this dialog closes.
  const again = await context.layer('/received-book');
  expect((await outcome()).existing).toBe(true);
  expect([titles(), kept.size]).toEqual([['a'], 1]);
  again.close();
  await soon(() => expect([kept.size, bookImportSessionBusy.value]).toEqual([0, false]));
});

test('a received book that could not be stored is tried again', async () => {
  const { scope, device } = await openApp();
  // Only the first write fails, so the retry can succeed.
  vi.spyOn(device.files, 'write').mockRejectedValueOnce(new Error('full'));
  const file = new IncomingBookFile('1', 'a.txt', 'a.txt', undefined);
  const received = new ReceivedBook(scope, file, () => true, vi.fn());
  await received.attempt;
  expect(received.error).toBe('书籍保存失败，请重试');
  received.retry();
  expect(received.busy).toBe(true);
  await received.attempt;
  // Not existing: the failed attempt left no book behind for the retry to find.
  expect(received.result).toMatchObject({ existing: false, book: { title: 'a' } });
});
