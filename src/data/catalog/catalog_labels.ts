/*
 * Gives the catalogue's texts in the language of the app. The lookups go by the exact Chinese text
 * that the service sent, and hand that text and its English counterpart together to the context's
 * `tr`. A text missing from the tables stands in as its own English, so nothing comes out blank.
 * The word count and status line work differently: they take an `english` flag and build their
 * text from numbers.
 */
import type { LanguageContext } from '../../common/app_language.ts';
import { bookLanguageName } from '../../common/book_language.ts';
import { englishCount } from '../../common/format/english_count.ts';
import type { BookSummary } from './book_summary.ts';
import type { DiscoverLang } from './catalog_models.ts';
import { discoverLevelCaption } from './discover_level.ts';

// The service speaks Chinese. What these tables don't know shows as it came.

const categoryNames = new Map([
  ['儿童文学', "Children's Literature"],
  ['经典童话', 'Classic Fairy Tales'],
  ['动物故事', 'Animal Stories'],
  ['成长故事', 'Coming of Age'],
  ['寓言童谣', 'Fables & Rhymes'],
  ['冒险传奇', 'Adventure & Romance'],
  ['航海荒岛', 'Nautical & Desert Island'],
  ['探险寻宝', 'Exploration & Treasure'],
  ['侠义传奇', 'Chivalric Romance'],
  ['科幻奇想', 'Science Fiction & Fantasy'],
  ['科学幻想', 'Science Fiction'],
  ['反乌托邦', 'Dystopian'],
  ['讽刺奇想', 'Satire & Speculative'],
  ['悬疑惊悚', 'Mystery & Horror'],
  ['侦探推理', 'Detective & Mystery'],
  ['哥特恐怖', 'Gothic & Horror'],
  ['爱情婚姻', 'Romance & Relationships'],
  ['浪漫爱情', 'Romantic Love'],
  ['婚姻女性', 'Marriage & Women'],
  ['社会人性', 'Society & Human Nature'],
  ['社会写实', 'Social Realism'],
  ['人性心理', 'Human Nature & Psychology'],
  ['短篇小说', 'Classic Short Stories'],
  ['历史战争', 'History & War'],
  ['历史小说', 'Historical Fiction'],
  ['战争小说', 'War Fiction'],
  ['哲思随笔', 'Philosophy & Essays'],
  ['散文随笔', 'Essays & Musings'],
  ['宗教与哲理', 'Religion & Allegory'],
  ['诗歌戏剧', 'Poetry & Drama'],
  ['戏剧', 'Drama & Plays'],
  ['诗歌', 'Poetry & Epic'],
]);

/**
 * Several Chinese headings may share one English text: 新书, 新书上架 and 新书榜 all become "New books".
 */
const headings = new Map([
  ['分类', 'Categories'],
  ['全部分类', 'All categories'],
  ['分级', 'Browse by level'],
  ['分级阅读', 'Browse by level'],
  ['榜单', 'Rankings'],
  ['书单', 'Book lists'],
  ['编辑书单', "Editor's picks"],
  ['精选书单', 'Featured book lists'],
  ['作者', 'Authors'],
  ['热门作者', 'Popular authors'],
  ['新书', 'New books'],
  ['新书上架', 'New books'],
  ['新书榜', 'New books'],
  ['热读榜', 'Most-read books'],
  ['好评榜', 'Top-rated books'],
  ['短篇速读', 'Short reads'],
  ['经典必读', 'Essential classics'],
]);

/**
 * The whole subtitle is the key, spaces and digits included, so one that names another number of
 * days would stay Chinese.
 */
const rankingSubtitles = new Map([
  ['近 30 天在读人数排序', 'Ranked by readers over the past 30 days'],
  ['推荐值排序', 'Ranked by recommendation rate'],
  ['最新上架', 'Recently added'],
  ['3 万词以内精选短篇', 'Selected short reads under 30,000 words'],
  ['传世经典作品', 'Timeless classics'],
]);

export function catalogCategoryName({ tr }: LanguageContext, name: string): string {
  return tr(name, categoryNames.get(name) ?? name);
}

/**
 * A heading can also be the name of a category, so that table is the second try: 诗歌 gives "Poetry
 * & Epic".
 */
export function catalogHeading({ tr }: LanguageContext, heading: string): string {
  return tr(heading, headings.get(heading) ?? categoryNames.get(heading) ?? heading);
}

export function catalogRankingSubtitle({ tr }: LanguageContext, subtitle: string): string {
  return tr(subtitle, rankingSubtitles.get(subtitle) ?? subtitle);
}

/**
 * The English name comes from the code; the name in the entry serves as the Chinese text alone.
 */
export function catalogLanguageName({ tr }: LanguageContext, { code, name }: DiscoverLang): string {
  return tr(name, bookLanguageName(code, { english: true }));
}

export function wordCountLabel(count: number, { english = false } = {}): string {
  // The empty text lets `bookStatusLine` drop the length together with its separator.
  if (count < 1) return '';
  if (english) return englishCount(count, 'word');
  // 9,999 stays exact, 12,345 gives "1.2 万词", and from 100,000 on the decimal goes: 123,456 gives
  // "12 万词".
  return count < 10_000 ? `${count} 词` : `${(count / 10_000).toFixed(count >= 100_000 ? 0 : 1)} 万词`;
}

/** The level, and the share of readers who recommend the book; its length where there is no share. */
export function bookStatusLine(book: BookSummary, { english = false } = {}): string {
  // The rate is a fraction: 0.934 gives "93.4%". Testing for undefined, not for falsiness, keeps a
  // rate of 0 as "0.0%".
  const share = book.recommendRate === undefined ? undefined : `${(book.recommendRate * 100).toFixed(1)}%`;
  const rating = share && (english ? `${share} recommended` : `推荐值 ${share}`);
  // Level 2 with no rate and 12,345 words gives "B1 · 初阶 · 1.2 万词". Empty parts are filtered out
  // first.
  return [
    discoverLevelCaption(book.level, book.cefr, { english }),
    rating ?? wordCountLabel(book.wordCount, { english }),
  ]
    .filter(Boolean)
    .join(' · ');
}
