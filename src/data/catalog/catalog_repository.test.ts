/*
 * Drives the catalogue repository against a simulated service. One table pins the exact request
 * that each call sends. The other tests cover what a request alone can't show: repeated batches,
 * ids that must not reach the service, large numbers in replies, the edition without a catalogue
 * and the stored discover home. Most of them go through `connect`, which builds a fresh service,
 * session and device for each.
 */
import { expect, test } from 'vitest';
import { succeeded } from '../../../service/replies.ts';
import { replaced, unanswered } from '../../../service/trouble.ts';
import { HttpClient } from '../api/http_client.ts';
import { ShelfOp } from '../library/library_models.ts';
import { ServiceConnection } from '../testing/service_connection.ts';
import { HttpCatalogRepository } from './catalog_repository.ts';

/**
 * Without a `client` of its own, a test talks to the simulated service. The connection's parts are
 * handed on, so that a test can disturb the service or look into the device's storage.
 */
function connect({ catalog = true, client }: { readonly catalog?: boolean; readonly client?: HttpClient } = {}) {
  const connection = new ServiceConnection({ readerBootstrap: !catalog });
  const { session, device } = connection;
  const repository = new HttpCatalogRepository(session, device.preferences, catalog, client ?? connection.client);
  return { ...connection, repository };
}

// The rows also fix what is left out: an empty language or level sends no parameter, and an empty
// client id no field. Ids stay text, so 90071992547409931 keeps its last digit, and a slash or
// question mark inside an id is escaped.
test.each<[(repository: HttpCatalogRepository) => Promise<unknown>, string]>([
  [(r) => r.author('7', 'en'), 'GET authors/7?lang=en'],
  [(r) => r.authors('', 2), 'GET authors?sort=hot&page=2&size=21'],
  [(r) => r.book('90071992547409931'), 'GET books/90071992547409931'],
  [(r) => r.book('a/b?c'), 'GET books/a%2Fb%3Fc'],
  [(r) => r.books({ lang: 'en', level: '', page: 1, facets: true }), 'GET books?lang=en&page=1&size=20&facets=1'],
  [(r) => r.categories('fr'), 'GET categories?lang=fr'],
  [(r) => r.collection('9'), 'GET collections/9'],
  [(r) => r.collections('en', 3), 'GET collections?lang=en&page=3&size=20'],
  [(r) => r.deleteRating('7'), 'DELETE books/7/rating'],
  [(r) => r.discoverHome('en', undefined, 6), 'GET discover/home?lang=en&recommend_size=6'],
  [(r) => r.discoverRecommend('en', 3, 1, 6), 'GET discover/recommend?lang=en&level=3&page=1&page_size=6'],
  [(r) => r.discoverStore('en'), 'GET discover/store?lang=en'],
  [(r) => r.hot(''), 'GET search/hot'],
  [(r) => r.progressList(), 'GET progress/list?status=all&page=1&size=20'],
  [(r) => r.putRating('7', 'good'), 'PUT books/7/rating {"rating":"good"}'],
  [(r) => r.ranking('hot', 'en', 50), 'GET rankings/hot?lang=en&page=1&size=50'],
  [(r) => r.rankings('en'), 'GET rankings?lang=en'],
  [(r) => r.search({ q: '爱 玛', page: 1 }), 'GET search?q=%E7%88%B1+%E7%8E%9B&page=1&size=20'],
  [(r) => r.suggest('en', 'sn'), 'GET search/suggest?q=sn&lang=en'],
  [(r) => r.searchClick('7', 'sn'), 'POST search/click {"q":"sn","book_id":"7"}'],
  [(r) => r.createGroup('Next', ''), 'POST shelf/groups {"name":"Next"}'],
  [(r) => r.updateGroup('g', 'Later'), 'PATCH shelf/groups/g {"name":"Later"}'],
])('%s', async (call, expected) => {
  let asked = '';
  const client = new HttpClient(async (request) => {
    // The common prefix is cut off to keep the rows short. A request without a body leaves a
    // trailing space, hence the trim.
    const { pathname, search } = new URL(request.url);
    asked = `${request.method} ${pathname.replace('/api/app/v1/', '')}${search} ${await request.text()}`.trim();
    // Each call must carry the token in its header and send no cookies.
    expect([request.credentials, request.headers.get('authorization')]).toEqual([
      'omit',
      expect.stringMatching(/^Bearer /),
    ]);
    // An empty object is enough for all these calls, since the repository fills in for missing
    // data.
    return succeeded({});
  });
  await call(connect({ client }).repository);
  expect(asked).toBe(expected);
});

// The first attempt is carried out but its answer is lost, so the caller can't know and must
// repeat it under the same key.
test('a batch whose reply was lost takes effect once', async () => {
  const { repository, service } = connect();
  const group = await repository.createGroup('Next', 'client-1');
  // Repeating the client id gives back the first group instead of a second one of the same name.
  expect(await repository.createGroup('Next', 'client-1')).toEqual(group);
  const ops = [
    new ShelfOp('add', { bookIds: ['101', '102'] }),
    new ShelfOp('move', { bookIds: ['102'], groupId: group.id }),
  ];
  service.disturb('/api/app/v1/shelf/ops', unanswered);
  await expect(repository.submitOps(ops, 'key')).rejects.toThrow('could not be reached');
  // This change between the attempts shows the difference: if the repeated batch ran again, book
  // 101 would be back on the shelf.
  await repository.submitOps([new ShelfOp('remove', { bookIds: ['101'] })], 'other key');
  // The repeat is answered with the two items of the first run, although the shelf now holds one.
  expect((await repository.submitOps(ops, 'key')).items).toHaveLength(2);

  const shelf = await repository.fetchShelf();
  expect(shelf.items.map(({ book, groupId }) => [book.title, groupId])).toEqual([['Stone Soup', group.id]]);
  // A refusal reaches the caller with the service's own code on the error.
  await expect(repository.submitOps([new ShelfOp('add', { bookIds: ['9'] })], 'third')).rejects.toMatchObject({
    code: 10305,
  });
  expect(await repository.setFinished('102', true)).toBeInstanceOf(Date);
  expect(await repository.setFinished('102', false)).toBeUndefined();
});

test('an empty id never addresses the collection above it', async () => {
  const { repository, service } = connect();
  // An empty segment, "." or ".." would resolve to a path further up, such as the groups as a
  // whole, so the call must fail before anything is sent.
  for (const id of ['', '.', '..']) await expect(repository.deleteGroup(id)).rejects.toMatchObject({ code: 404 });
  expect(service.log).toEqual([]);
});

test('ids beyond what a number holds arrive whole, in texts only where they stand alone', async () => {
  const { repository, service } = connect();
  // The reply is written as raw text because a number literal would lose the digit:
  // 9007199254740993 is 2^53 + 1, which a double rounds to 9007199254740992. The note repeats the
  // digits before an escaped quote, to catch a rewrite that reaches into texts. The fraction is
  // long too, but must stay a number.
  const reply =
    '{"code":0,"data":{"id":9007199254740993,"note":"no. 9007199254740993 \\"7","share":0.5000000000000001,"n":[12]}}';
  service.disturb(
    '/api/app/v1/books/7',
    replaced(() => new Response(reply)),
  );
  expect(await repository.book('7')).toEqual({
    id: '9007199254740993',
    note: 'no. 9007199254740993 "7',
    share: 0.5000000000000001,
    n: [12],
  });
});

// The empty log matters as much as the error: the refusal has to come before any request, even one
// for a session.
test('the edition without a catalogue asks for nothing', async () => {
  const { repository, service } = connect({ catalog: false });
  await expect(repository.fetchShelf()).rejects.toThrow('阅读版不提供官方书库');
  await expect(repository.discoverHome('en', 2, 6)).rejects.toThrow('阅读版不提供官方书库');
  expect(service.log).toEqual([]);
});

test('the last discover home is there for this reader, in another size if need be', async () => {
  const { repository, service, session, device } = connect();
  // The reply echoes the size asked for, so a cached copy tells which request it came from.
  service.on('GET', '/api/app/v1/discover/home', ({ url }) =>
    succeeded({ size: url.searchParams.get('recommend_size') }),
  );
  await repository.discoverHome('', undefined, 6);
  await repository.discoverHome('', undefined, 9);
  // The empty language is stored as "en" and the missing level as 2.
  expect(device.stored.preferences.has(`vuna.home.owner.v1.${session.scope.userId}.en.2.recommend.9`)).toBe(true);
  // Size 9 has its own copy. For 12 there is none, and size 6 is tried before the others.
  expect([9, 12].map((size) => repository.cachedHome('en', 2, size))).toEqual([{ size: '9' }, { size: '6' }]);
  // Another size may stand in, another level may not.
  expect(repository.cachedHome('en', 3, 6)).toBeUndefined();
});
