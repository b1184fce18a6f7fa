/*
 * Checks the states behind the book page against a running test service: loading, shelf, reading
 * and rating for a catalogue book, and size and removal for an imported one. startApp gives the
 * services, a fake view context and small helpers; readerAt adds a signed-up reader with a
 * downloaded book at a chosen place. Tests disturb a path of the service before acting, then
 * compare the state with the toast, the library or the service's log. Several start an action
 * without awaiting it, so that something else can happen midway.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { failed, succeeded } from '../../../../service/replies.ts';
import { Held, lost, replaced } from '../../../../service/trouble.ts';
import { signUp, startServices } from '../../../app/testing/app_in_tests.ts';
import { FakeViewContext } from '../../../app/testing/fake_view_context.ts';
import type { AppLanguage } from '../../../common/app_language.ts';
import { bookToImport } from '../../../data/library/testing/library_in_tests.ts';
import { BookDetailState } from './book_detail_state.ts';
import { loadErrorText } from './detail_error_texts.ts';
import { ImportedDetailState } from './imported_detail_state.ts';

vi.spyOn(console, 'debug').mockImplementation(() => {});

const book = '/api/app/v1/books/102';
/**
 * A 403 in the service's own format, so the code decides which text the page shows.
 */
const refusal = (code: number, message: string) => replaced(() => failed(403, code, message));

async function startApp(language: AppLanguage = 'chinese') {
  const { scope, service } = await startServices('catalog');
  const context = new FakeViewContext(language, scope);
  const open = async (id = '102') => {
    const state = new BookDetailState(context, id);
    onTestFinished(() => state.dispose());
    // Waits for the end of loading, not for success, so tests of a failed load can use open too.
    await vi.waitUntil(() => !state.detail.loading, { interval: 1 });
    return state;
  };
  // The place in the book stays the same and only the fraction varies. The library knows catalogue
  // book 102 as 'srv_102'.
  const readTo = (fraction: number) => scope.library.updateProgress('srv_102', 'epubcfi(/6/2!/4/2)', fraction);
  // Lists the methods of the rating requests in order, which shows what was sent and also that
  // nothing was.
  const ratings = () => service.log.filter(({ path }) => path.endsWith('/rating')).map(({ method }) => method);
  // Makes storing several preferences at once fail, as on a device without space.
  const fillDevice = () => vi.spyOn(scope.preferences, 'setAll').mockRejectedValue(new Error('full'));
  return { ...scope, scope, service, context, open, readTo, ratings, fillDevice };
}

test.each([
  ['the connection is lost', lost, "Couldn't reach the service. Check your connection and try again."],
  ['it is withdrawn', refusal(10305, '书目不存在或未上架'), 'This book is unavailable.'],
  ['the service refuses', refusal(1, '出错了'), 'Could not load this book.'],
])('when %s the page says so, and a retry brings the book and notes the visit', async (_, trouble, text) => {
  const { service, context, open, browseHistory } = await startApp('english');
  service.disturb(book, trouble);
  const state = await open();
  expect(loadErrorText(context, state.detail.error)).toBe(text);
  // A visit is noted only once the book has loaded, so the failed attempt leaves no entry.
  expect(browseHistory.entries).toEqual([]);
  await state.load();
  expect(state.detail.value?.book.title).toBe('Stone Soup');
  // The history entry is written apart from the load, so it may arrive a little later and is
  // waited for.
  await vi.waitFor(() => expect(browseHistory.entries).toMatchObject([{ id: '102', title: '石头汤' }]));
});

test('a full device shows the book all the same', async () => {
  const { open, fillDevice } = await startApp();
  // The visit can't be stored now, but that must not turn a loaded book into a failure.
  fillDevice();
  expect((await open()).detail).toMatchObject({ failure: undefined, value: { book: { id: '102' } } });
});

test('the shelf takes the book and gives it back, and the library has the last word', async () => {
  const { open, context, library } = await startApp();
  const state = await open();
  // Two taps at once count as one. If both worked, the book would be added and removed again, and
  // onShelf would be false.
  await Promise.all([state.toggleShelf(), state.toggleShelf()]);
  expect([state.onShelf, library.byBookId('102')?.title, context.toast]).toEqual([true, 'Stone Soup', '已加入书架']);
  await state.toggleShelf();
  // One other book was on the shelf from the start, hence the length of 1 after the removal.
  expect([state.onShelf, library.onShelfBooks.length, context.toast]).toEqual([false, 1, '已移出书架']);
  // Goes past the state to the library; onShelf has to follow.
  await library.addToShelf('102');
  expect(state.onShelf).toBe(true);
});

describe('reading', () => {
  test('downloads the book and opens it', async () => {
    const { open, context, library } = await startApp();
    const state = await open();
    // Collects the distinct fractions reported during the download. The first is undefined, before
    // any progress is known, and the last is 1.
    const shown = new Set<number | undefined>();
    state.addListener(() => state.downloading && shown.add(state.downloadFraction));
    await state.startReading();
    expect([[...shown][0], [...shown].at(-1), state.downloading]).toEqual([undefined, 1, false]);
    expect([library.byBookId('102')?.downloaded, context.navigator.top.name]).toEqual([true, '/reader']);
  });

  test('tells of a lost connection in the language of the interface', async () => {
    const { open, context, service } = await startApp();
    const state = await open();
    // Only the file is disturbed, after the details have loaded, so the failure belongs to the
    // download.
    service.disturb(`${book}/file`, lost);
    await state.startReading();
    expect([context.toast, state.downloading]).toEqual(['打开失败：资源下载失败，请重试', false]);
  });

  test('a finished book is read whole, wherever its reader stopped; the place alone allows a rating', async () => {
    const { open, library, readTo } = await startApp();
    const state = await open();
    await library.ensureDownloaded(state.detail.value!);
    // A fifth of the book is below the 30 % needed for a rating.
    await readTo(0.2);
    await library.markFinished('srv_102', true);
    // Being marked as finished raises the shown progress to 1 but not the right to rate, which
    // still goes by the 0.2.
    expect([state.progress, state.canRate]).toEqual([1, false]);
    await library.markFinished('srv_102', false);
    // Taking the mark away brings back the stored place.
    expect(state.progress).toBe(0.2);
  });

  test('opens nothing for a reader who has left the page', async () => {
    const { open, context } = await startApp();
    const state = await open();
    const reading = state.startReading();
    // The page goes while the download is running. When that ends, the state must neither open the
    // reader nor show a toast.
    state.dispose();
    await reading;
    expect([context.navigator.canPop, context.toast]).toEqual([false, '']);
  });

  test('leaves a reader who has opened another book meanwhile in that one', async () => {
    const { open, context, library } = await startApp();
    const state = await open();
    const reading = state.startReading();
    // Another reader opens during the download. The first book still finishes downloading, as the
    // check below shows, but must not be pushed on top.
    void context.navigator.push('/reader', () => null);
    const other = context.navigator.top;
    await reading;
    expect([other.isTop, library.byBookId('102')?.downloaded]).toEqual([true, true]);
  });
});

describe('rating', () => {
  // The book is downloaded before the place is set, and the download needs the loaded details, so
  // this order has to stay.
  async function readerAt(fraction: number) {
    const app = await startApp();
    await signUp(app.scope);
    const state = await app.open();
    await app.library.ensureDownloaded(state.detail.value!);
    await app.readTo(fraction);
    return { ...app, state };
  }

  test('works at once after 30 % were passed, and the same face takes it back, whatever else is tapped', async () => {
    const { state, context, readTo, ratings, promptStore } = await readerAt(0.29);
    const before = state.detail.value!.book.ratingCount;
    await state.rate('good');
    // At 0.29 the tap is turned down on the device: the log holds no rating request.
    expect([state.canRate, ratings()]).toEqual([false, []]);

    await readTo(0.3);
    // Two faces tapped together: the first is taken and the second ignored while the rating is
    // busy, so one PUT goes out.
    await Promise.all([state.rate('good'), state.rate('poor')]);
    expect([state.myRating, promptStore.ratingPrompted.has('102')]).toEqual(['good', true]);
    // The count rises by exactly one, and the details now carry the progress of 0.3.
    expect(state.detail.value).toMatchObject({ book: { ratingCount: before + 1 }, my: { progress: 0.3 } });
    const takingBack = state.rate('good');
    // Attention changes while the removal is under way, which must not bring the old rating back.
    context.navigator.attention++;
    await takingBack;
    expect([state.myRating, ratings()]).toEqual([undefined, ['PUT', 'DELETE']]);
  });

  test('works while an earlier place is still on its way to the service', async () => {
    const { state, readTo, service, library } = await readerAt(0.2);
    const upload = new Held();
    // Holds back the upload of the place at 0.2, so the service doesn't yet know of the later 0.5.
    service.disturb('/api/app/v1/progress', upload.trouble);
    void library.flushReadingProgress();
    await upload.arrived;
    await readTo(0.5);
    // The spy is set after the first flush, so the call awaited below is the one that rate makes.
    // It still runs the real method.
    const flush = vi.spyOn(library, 'flushReadingProgress');
    const rating = state.rate('fair');
    await vi.waitUntil(() => flush.mock.calls.length > 0, { interval: 1, timeout: 10_000 });
    // Released only after rate has asked for its flush; otherwise the two would not overlap and
    // the test would prove nothing.
    upload.release();
    await rating;
    expect(state.myRating).toBe('fair');
  });

  test.each([
    ['signs in is asked to choose again', true, '账号已验证，请再次选择评价'],
    ['turns back hears nothing', false, ''],
  ])('a guest who %s', async (_, signsIn, toast) => {
    const { scope, open, readTo, context, ratings, library } = await startApp();
    const state = await open();
    await library.ensureDownloaded(state.detail.value!);
    await readTo(0.5);
    const rating = state.rate('good');
    // The tap of a guest opens the login page first, and rate waits for its result.
    const login = await context.layer('/login');
    if (signsIn) await signUp(scope);
    login.close(signsIn ? 'success' : undefined);
    await rating;
    // The log stays empty in both cases: even after signing in, the first tap is not sent and the
    // reader has to choose again.
    expect([context.toast, ratings(), state.ratingBusy]).toEqual([toast, [], false]);
  });

  test('a rating given on the reading screen shows when that is closed', async () => {
    const { state, context, library, catalogRepository } = await readerAt(0.5);
    await state.startReading();
    // The service must know the place at 0.5 before it gets the rating below, which goes to the
    // repository directly and not through the state.
    await library.flushReadingProgress();
    await catalogRepository.putRating('102', 'fair');
    // Closing the reader is what makes the state look for a new rating.
    context.navigator.back();
    await vi.waitFor(() => expect(state.myRating).toBe('fair'), 10_000);
  });

  test('a rating that was changed elsewhere is shown instead of taken back', async () => {
    const { state, context, catalogRepository, ratings } = await readerAt(0.5);
    await state.rate('good');
    // Stands for a change made on another device; the state still believes in 'good'.
    await catalogRepository.putRating('102', 'poor');
    await state.rate('good');
    // A second 'good' would normally take the rating back. Since the service now has 'poor', that
    // is shown instead, and the log has two PUTs but no DELETE.
    expect([state.myRating, context.toast, ratings()]).toEqual(['poor', '评价已更新，请再次确认', ['PUT', 'PUT']]);
  });

  // The last case has no refusal at all: the service reports a progress of 0.25, and that counts
  // against the reader although the device has 0.5.
  test.each([
    [`${book}/rating`, refusal(10301, '进度不足'), '读到 30% 后可以评价'],
    [`${book}/rating`, refusal(1, '请稍后再试'), '评价失败：请稍后再试'],
    [`${book}/rating`, lost, '评价失败：无法连接服务，请检查网络后重试'],
    ['/api/app/v1/progress', lost, '评价失败'],
    [book, replaced(() => succeeded({ id: 102, my: { progress: 0.25 } })), '读到 30% 后可以评价'],
  ])('trouble with %s is told and leaves no rating (%#)', async (path, trouble, toast) => {
    const { state, context, service, promptStore } = await readerAt(0.5);
    service.disturb(path, trouble, 2);
    await state.rate('good');
    // The book is not marked as prompted either, so a failed attempt leaves no trace there.
    expect([context.toast, state.myRating, promptStore.ratingPrompted.size]).toEqual([toast, undefined, 0]);
  });

  test('a full device makes no failure of a rating that was taken', async () => {
    const { state, context, library, preferences } = await readerAt(0.5);
    // The place is uploaded while storing still works, so the failure set up next concerns what
    // happens around the rating itself.
    await library.flushReadingProgress();
    vi.spyOn(preferences, 'set').mockRejectedValue(new Error('full'));
    await state.rate('good');
    // The service has taken the rating, so a failed write on the device must not show as an error.
    expect([state.myRating, context.toast]).toEqual(['good', '']);
  });
});

test('an imported book has its size, is removed only when confirmed, and a failed removal is told', async () => {
  const { library, context, fillDevice } = await startApp();
  const { id } = await library.importFile(await bookToImport('Emma'));
  const state = new ImportedDetailState(context, id);
  // The size is found asynchronously after the state is made.
  await vi.waitFor(() => expect(state.fileSize.value).toBeGreaterThan(100));
  // Starts the removal, answers its dialog, and returns the title left in the entry together with
  // the latest toast.
  const remove = async (answer: boolean) => {
    const removal = state.remove();
    (await context.layer('shelf-delete-dialog')).close(answer);
    await removal;
    return [state.entry?.title, context.toast];
  };
  expect(await remove(false)).toEqual(['Emma', '']);
  const full = fillDevice();
  // Confirmed, but storing fails: the entry must still be there and the toast must say so.
  expect(await remove(true)).toEqual(['Emma', '移出失败，请稍后重试']);
  full.mockRestore();
  // With storage restored the same state can try again, and this time the entry is gone.
  expect((await remove(true))[0]).toBeUndefined();
});
