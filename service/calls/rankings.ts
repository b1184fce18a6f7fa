import type { Catalog } from '../catalog.ts';

export const rankings = [
  { key: 'hot', title: '热读榜', subtitle: '近 30 天在读人数排序', filters: {} },
  { key: 'rating', title: '好评榜', subtitle: '推荐值排序', filters: { sort: 'rating' } },
  { key: 'new', title: '新书榜', subtitle: '最新上架', filters: { sort: 'new' } },
  { key: 'short', title: '短篇速读', subtitle: '3 万词以内精选短篇', filters: { words: 's', sort: 'words' } },
  { key: 'classic', title: '经典必读', subtitle: '传世经典作品', filters: { sort: 'published' } },
];

/** Empty for a key that names no ranking. */
export function ranked(catalog: Catalog, key: string, lang: string | undefined) {
  const ranking = rankings.find((one) => one.key === key);
  return (ranking ? catalog.find({ ...ranking.filters, lang }) : []).map(catalog.describe).map((book, i) => ({
    rank: i + 1,
    metric: key === 'hot' ? `${book.reader_count} 人在读` : '',
    book,
  }));
}
