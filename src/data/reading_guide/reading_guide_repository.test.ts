/*
 * Runs the repository against a local service whose replies the tests change, replace or hold
 * back. The tests go from the text of a request, through what a reply may contain, to which pages
 * are kept in memory and on the device. `restart` carries the stored records over to a new
 * repository, so a page found after it must have been written down.
 */
import { describe, expect, test } from 'vitest';
import { addReadingGuide } from '../../../service/calls/reading_guide.ts';
import { Held, replaced } from '../../../service/trouble.ts';
import { FakeDevice } from '../../platform/testing/fake_device.ts';
import { Faults } from '../../platform/testing/faults.ts';
import { ReadingGuidePublicationChanged } from './reading_guide_repository.ts';
import { allBooks, browsePath, GuideInTests } from './testing/guide_in_tests.ts';

/**
 * Six works to a page instead of the 30 of `allBooks`, so that a total of 6 leaves no room for a
 * next page.
 */
const home = { ...allBooks, view: 'home', limit: 6 } as const;
/**
 * Each number makes a filter of its own, and so a separate page in the cache.
 */
const byAuthor = (n: number) => ({ ...allBooks, author: `Author ${n}` });
const picture = { image_url: 'https://covers.org/a.jpg', source_url: 'https://covers.org/' };

test('a request names only the filters that are set, in a fixed order, and an author once', async () => {
  const { repository, asked } = new GuideInTests();
  // An empty language and a query of blanks both count as off; the query is trimmed before it is
  // tested.
  await repository.fetchPage({ ...home, language: '', query: '  ' });
  // The filters are given in the reverse of the order expected below, which shows that the order
  // comes from `queryParameters` and not from the caller. With both a name and an id for the
  // author, the id wins.
  const filters = { query: ' é ', author: 'X', authorId: 'aesop', length: 'long', level: 3, language: 'fr' };
  await repository.fetchPage({ ...filters, ...allBooks }, '1.30');
  expect(asked).toEqual([
    'view=home&locale=en&sort=recommended&limit=6',
    'view=books&language=fr&level=3&length=long&author_id=aesop&q=%C3%A9&locale=en&sort=recommended&limit=30&cursor=1.30',
  ]);
});

describe('a reply', () => {
  // The keys are dotted paths into the reply, with numbers as places in a list; `undefined` leaves
  // the field out. Some values are bad only beside others: a lowest level of 0 clashes with a
  // highest that isn't 0, and "EN" repeats the "en" that is already there.
  test.each<[Record<string, unknown>, string]>([
    [{ schema_version: '1' }, '阅读推荐版本无效'],
    [{ version: '007' }, '阅读推荐版本无效'],
    [{ version: 12 }, '资源站字段无效'],
    [{ updated_at: 'yesterday' }, '阅读推荐发布时间无效'],
    [{ 'items.0': [] }, '推荐字段格式无效'],
    [{ 'items.0.id': 'Alice' }, '推荐标识无效'],
    [{ 'items.0.title': '  ' }, '资源站字段无效'],
    [{ 'items.0.title': '📖'.repeat(301) }, '资源站字段无效'],
    [{ 'items.0.word_count': 1.5 }, '推荐数值无效'],
    [{ 'items.0.edition': 'pirated' }, '推荐选项无效'],
    [{ 'items.0.difficulty.min': 0 }, '难度范围无效'],
    [{ 'items.0.localizations.zh-Hans.guide': '' }, '缺少简体中文导读'],
    [{ 'items.0.localizations.EN': {} }, '推荐语言记录重复'],
    [{ 'items.0.cover': { ...picture, size: 1 } }, '推荐封面包含未知字段'],
    [{ 'items.0.cover': { ...picture, image_url: 'http://covers.org/a.jpg' } }, '公共 HTTPS'],
    [{ 'authors.0.sources': ['javascript:alert(1)'] }, '公共 HTTPS'],
    [{ 'category_covers.horror.image_url': 'https://10.0.0.1/a.jpg' }, '公共 HTTPS'],
    [{ 'items.0.status': 'candidate' }, '重复或失效条目'],
    [{ 'items.0.tags': ['cookery'] }, '重复或失效条目'],
    [{ 'items.0.author_id': 'nobody' }, '重复或失效条目'],
    [{ 'items.0.language': 'it' }, '重复或失效条目'],
    [{ 'items.0.id': 'twin', 'items.1.id': 'twin' }, '重复或失效条目'],
    [{ 'author_rows.0.author_id': 'nobody' }, '作者分页缺少资料'],
    [{ languages: undefined }, '推荐分页格式无效'],
    [{ next_cursor: undefined }, '推荐分页格式无效'],
    [{ 'level_counts.6': 1 }, '推荐分页格式无效'],
    [{ 'category_counts.cookery': 1 }, '推荐分页格式无效'],
    [{ total: 6 }, '推荐分页格式无效'],
    [{ items: [] }, '推荐分页格式无效'],
    [{ next_cursor: '1.6' }, '推荐分页格式无效'],
  ])('with a bad field is refused whole and not kept: %#', async (changes, message) => {
    // The cursor "1.6" is sent so that the last case gets its own cursor back, which would make a
    // list load the same page again and again.
    const guide = new GuideInTests();
    guide.changeReplies(changes);
    await expect(guide.repository.fetchPage(home, '1.6')).rejects.toThrow(message);
    // A refused reply throws before it can be kept, so the cache has nothing to offer.
    expect(await guide.repository.loadCachedPage(home, '1.6')).toBeUndefined();
  });

  test('may go to the limits, and leave out what is optional', async () => {
    const guide = new GuideInTests();
    // A number of 32 digits is beyond what a `number` holds exactly, hence the `BigInt`. The title
    // has 300 characters but 600 UTF-16 units, so it passes only if the limit counts whole
    // characters; 301 are refused above. Null level counts read as an empty map.
    const version = '9'.repeat(32);
    guide.changeReplies({ version, 'items.0.title': '📖'.repeat(300), 'items.0.cover': picture, level_counts: null });
    const { publication, levelCounts } = await guide.repository.fetchPage(home);
    expect(publication.version).toBe(BigInt(version));
    expect(publication.items[0]!.cover?.imageUrl).toBe(picture.image_url);
    expect(levelCounts.size).toBe(0);
  });

  // The endless body hands out 1 MiB at each pull, so the fetch can fail only if the repository
  // stops reading by itself.
  test.each([
    ['a gateway’s page', () => new Response('<html>', { status: 502 }), '阅读推荐获取失败'],
    ['a refusal', () => Response.json({ code: 1, data: {} }), '阅读推荐响应无效'],
    [
      'one without end',
      () => new Response(new ReadableStream({ pull: (stream) => stream.enqueue(new Uint8Array(2 ** 20)) })),
      '阅读推荐获取失败',
    ],
  ])('that is %s fails', async (_, reply, message) => {
    const { repository, service } = new GuideInTests();
    service.disturb(browsePath, replaced(reply));
    await expect(repository.fetchPage(home)).rejects.toThrow(message);
  });

  test('is given up when the repository is disposed', async () => {
    const { repository, service } = new GuideInTests();
    const held = new Held();
    service.disturb(browsePath, held.trouble);
    const fetching = repository.fetchPage(home);
    // Waits until the request has reached the service, so that `dispose` meets a fetch under way
    // and not one that hasn't begun.
    await held.arrived;
    repository.dispose();
    await expect(fetching).rejects.toThrow('在线阅读推荐已关闭');
  });
});

describe('kept pages', () => {
  test('are the 16 last used, also on the device', async () => {
    const guide = new GuideInTests();
    // Loading page 0 after each fetch moves it to the newest end. When the 17th page arrives, page
    // 1 is therefore the oldest and the one to go.
    for (let n = 0; n < 17; n++) {
      await guide.repository.fetchPage(byAuthor(n));
      await guide.repository.loadCachedPage(byAuthor(0));
    }
    const { repository, device } = await guide.restart();
    const kept = await Promise.all([0, 1, 2, 16].map((n) => repository.loadCachedPage(byAuthor(n))));
    expect(kept.map(Boolean)).toEqual([true, false, true, true]);
    // One record for each page, and one for their order.
    expect(device.stored.records.size).toBe(16 + 1);
  });

  test('hold 2 MiB together; a larger page is served, and pushes nothing out', async () => {
    const guide = new GuideInTests();
    // The first two come to 2.2 MiB together, so the older goes. The third is over the limit by
    // itself, and is turned away before anything is removed for it; page 1 stays.
    for (const [n, mebibytes] of [1.1, 1.1, 2.1].entries()) {
      guide.changeReplies({ filler: 'x'.repeat(mebibytes * 2 ** 20) });
      await guide.repository.fetchPage(byAuthor(n));
    }
    const kept = await Promise.all([0, 1, 2].map((n) => guide.repository.loadCachedPage(byAuthor(n))));
    expect(kept.map(Boolean)).toEqual([false, true, false]);
  });

  test('of a search are not written down', async () => {
    const guide = new GuideInTests();
    await guide.repository.fetchPage({ ...allBooks, query: 'dracula' });
    // This fetch sets off a write while the page of the search is still in memory, so the write
    // has to leave it out, from the list of keys as well.
    await guide.repository.fetchPage(home);
    expect(await guide.repository.loadCachedPage({ ...allBooks, query: 'dracula' })).toBeDefined();
    expect([...(await guide.restart()).device.stored.records.keys()].join()).not.toContain('dracula');
  });

  test('stand in for another locale and size, but for no other filter or cursor', async () => {
    const guide = new GuideInTests();
    const page = await guide.repository.fetchPage(home);
    const { repository } = await guide.restart();
    // Locale and size are dropped when keys are compared, while level and cursor count, as the
    // next two lines show.
    expect(await repository.loadCachedPage({ ...home, locale: 'zh-Hans', limit: 10 })).toEqual(page);
    expect(await repository.loadCachedPage({ ...home, level: 2 })).toBeUndefined();
    expect(await repository.loadCachedPage(home, page.nextCursor)).toBeUndefined();
  });

  test('go back to an older publication after a restart, never within a run', async () => {
    const guide = new GuideInTests();
    // 10 and 9 tell numeric order from the order of text, in which "9" would be the later.
    addReadingGuide(guide.service, '10');
    await guide.repository.fetchPage(home);
    addReadingGuide(guide.service, '9');
    await expect(guide.repository.fetchPage(allBooks)).rejects.toThrow(ReadingGuidePublicationChanged);

    const { repository } = await guide.restart();
    expect((await repository.loadCachedPage(home))?.publication.version).toBe(10n);
    // The new repository has fetched nothing yet, so it accepts version 9 although its cache holds
    // version 10. Keeping that page empties the cache, and the home page of version 10 is gone.
    expect((await repository.fetchPage(allBooks)).publication.version).toBe(9n);
    expect(await repository.loadCachedPage(home)).toBeUndefined();
  });

  // Damage to the list of keys leaves a page that nothing refers to; damage to "home" leaves a
  // listed page that can't be parsed. Either way the next write removes the old record, which
  // leaves the list and the new page.
  test.each(['vuna.reading_guide.pages.v1', 'home'])('are stored again after damage to "%s"', async (part) => {
    const first = new GuideInTests();
    await first.repository.fetchPage(home);
    const second = await first.restart();
    const { records } = second.device.stored;
    records.set(
      [...records.keys()].find((key) => key.includes(part))!,
      '{"cut',
    );
    expect(await second.repository.loadCachedPage(home)).toBeUndefined();
    await second.repository.fetchPage(allBooks);
    expect(await (await second.restart()).repository.loadCachedPage(allBooks)).toBeDefined();
    expect(records.size).toBe(1 + 1);
  });

  // After a failed write `_stored` keeps its former state, so the next write still sees the home
  // page as a change and stores it along with the new one.
  test('that the device refused go with the next write', async () => {
    const guide = new GuideInTests(undefined, new FakeDevice(new Faults('fail', 1)));
    await guide.repository.fetchPage(home);
    await guide.repository.fetchPage(allBooks);
    expect(await (await guide.restart()).repository.loadCachedPage(home)).toBeDefined();
  });
});
