import { expect, test } from 'vitest';
import { siteList } from '../../../service/calls/resource_sites.ts';
import { changed } from '../public/testing/changed.ts';
import { ResourceSnapshot } from './resource_snapshot.ts';

const read = (changes: Record<string, unknown>) => ResourceSnapshot.fromJson(changed(siteList, changes));

test.each<[Record<string, unknown>, string]>([
  [{ region: 'cn' }, '资源站配置版本无效'],
  [{ version: '1.2' }, '发布版本无效'],
  [{ 'sources.1.id': 'gutenberg' }, '重复资源站'],
  [{ 'sources.0.name_en': null }, '资源站字段无效'],
  [{ 'sources.0.languages': [] }, '语言代码无效'],
  [{ 'sources.0.formats': ['epub', 'epub'] }, '资源站格式无效'],
  [{ 'sources.0.sort': 10_001 }, '资源站策略无效'],
  [{ 'sources.0.search.url': 'http://books.org/' }, '公共 HTTPS'],
  [{ 'sources.0.search.query_param': '' }, '资源站搜索参数无效'],
  [{ 'sources.0.search.mode': 'browse' }, 'browse 参数须为空'],
  [{ geoip_attribution: { label: 'Maps', url: 'https://router.lan' } }, '公共 HTTPS'],
])('%j refuses the list', (changes, message) => {
  expect(() => read(changes)).toThrow(message);
});

test.each([
  ['other', false, ['hidden', 'slow', 'aa', 'bb']],
  ['mainland', false, ['bb', 'aa', 'slow']],
  ['mainland', true, ['bb', 'aa', 'slow', 'hidden']],
])('in region "%s", with regional sites %s, the order is %j', (region, showRegional, ids) => {
  const sources = [
    { id: 'bb', sort: 5, mainland_sort: 5 },
    { id: 'aa', sort: 5, mainland_sort: 6 },
    { id: 'slow', sort: 2, mainland_sort: 1, mainland_policy: 'deprioritize' },
    { id: 'hidden', sort: 1, mainland_sort: 0, mainland_policy: 'hide' },
    { id: 'draft', status: 'draft' },
  ].map((site) => ({ ...siteList.sources[0], ...site }));
  const snapshot = read({ version: '007', region, sources });
  expect(snapshot.visible(showRegional).map(({ id }) => id)).toEqual(ids);
  expect(snapshot.hasRegionalHidden).toBe(region === 'mainland');
});

test('a search replaces its own parameter and keeps the others', () => {
  const [site] = read({ 'sources.0.search.url': 'https://books.org/s?f=a%20b&query=old&f=c' }).visible(false);
  expect(site!.searchUri('  Tom & 红 *~  ')).toBe('https://books.org/s?f=a+b&query=Tom+%26+%E7%BA%A2+%2A~&f=c');
});

test('a site without English texts shows its Chinese ones', () => {
  const [site] = read({ 'sources.0.name_en': undefined, 'sources.0.tags': ['需账号', '其他'] }).visible(false);
  expect([site!.nameFor(true), site!.tagsFor(true)]).toEqual(['古登堡计划', ['Account required', '其他']]);
});
