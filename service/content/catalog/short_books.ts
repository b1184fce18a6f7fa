import { readFileSync } from 'node:fs';
import { bookOfChapters, bookOfEpub, type SampleBook } from './sample_book.ts';
import taleOrder from './tale_order.json' with { type: 'json' };

let books: readonly SampleBook[] | undefined;

const read = (path: string) => readFileSync(new URL(path, import.meta.url));

/** The books that every checkout has: the tales, with ids from 101, and the user guide. */
export function shortBooks(): readonly SampleBook[] {
  books ??= [...taleOrder.map((name, i) => tale(`${101 + i}`, read(`tales/${name}.txt`).toString())), userGuide()];
  return books;
}

function tale(id: string, source: string): SampleBook {
  const headEnd = source.indexOf('\n\n');
  const field = (name: string) => new RegExp(`^${name}: (.*)$`, 'm').exec(source.slice(0, headEnd))![1]!;
  const text = source.slice(headEnd).trim();
  const chapters = (text.startsWith('# ') ? text : `# ${field('title')}\n${text}`)
    .split(/^# /m)
    .slice(1)
    .map((chapter) => ({ title: chapter.split('\n', 1)[0]!, text: chapter.slice(chapter.indexOf('\n')) }));
  return bookOfChapters(
    {
      id,
      title: field('title'),
      titleZh: field('title_zh'),
      author: field('author'),
      authorZh: field('author_zh'),
      lang: field('lang'),
      level: Number(field('level')),
      category: field('category'),
      // The plots are no longer those of Andersen, Grimm or whoever else is named as author.
      description: `Vuna 改编。${field('description_zh')}\nRetold by Vuna. ${field('description')}`,
    },
    chapters,
  );
}

function userGuide(): SampleBook {
  const packaged = (name: string) => new Uint8Array(read(`../../../assets/books/${name}`));
  const facts = {
    id: '100',
    title: 'Vuna User Guide',
    titleZh: 'Vuna 使用指南',
    author: 'Vuna',
    authorZh: 'Vuna',
    lang: 'en',
    level: 2,
    category: 'essay',
    description: '怎样翻页、查词、做笔记。\nHow to turn pages, look up words and take notes.',
  };
  return { ...bookOfEpub(facts, packaged('user-guide.epub')), cover: packaged('user-guide-cover.png') };
}
