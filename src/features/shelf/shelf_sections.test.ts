import { expect, test } from 'vitest';
import { LibraryBook } from '../../data/library/library_book.ts';
import { ShelfGroupInfo } from '../../data/library/library_models.ts';
import { buildGroupSections, buildShelfSections, type ShelfSection } from './shelf_sections.ts';

const at = (day: number) => new Date(2026, 0, day);
const book = (title: string, fields: Partial<LibraryBook>) => new LibraryBook({ title, onShelf: true, ...fields });

const books = [
  book('apple', { pinnedAt: at(1), level: 3, wordCount: 10, category: 'Tales' }),
  book('Zebra', { pinnedAt: at(2), level: 1, fraction: 0.5, finishedAt: at(4), addedAt: at(3), imported: true }),
  book('Éclair', { level: 3, wordCount: 90, addedAt: at(9), lastOpenedAt: at(4) }),
  book('Yak', { titleZh: 'b', level: 5, fraction: 0.9, addedAt: at(1), lastOpenedAt: at(5), category: 'Tales' }),
  book('Grouped', { groupId: 'g', lastOpenedAt: at(7) }),
  book('Off the shelf', { onShelf: false, groupId: 'g', lastOpenedAt: at(20) }),
];
const groups = [new ShelfGroupInfo('g', 'Novels', 0, 0), new ShelfGroupInfo('e', 'empty', 1, 0)];

const printed = (sections: readonly ShelfSection[]) =>
  sections
    .map(({ title, cells }) => {
      const names = cells.map((cell) =>
        cell.kind === 'book' ? cell.book.title : `[${cell.group.name} ${cell.books.length}]`,
      );
      return `${title ? `${title}: ` : ''}${names.join(' ')}`;
    })
    .join(' / ');

test.each([
  ['default', 'Zebra apple Éclair [Novels 1] Yak [empty 0]'],
  ['unknown', 'Zebra apple Éclair [Novels 1] Yak [empty 0]'],
  ['progress', '[empty 0] [Novels 1] Zebra Yak apple Éclair'],
  ['title', '[empty 0] [Novels 1] apple Yak Zebra Éclair'],
  ['level', '[empty 0] [Novels 1] Zebra apple Éclair Yak'],
  ['words', '[empty 0] [Novels 1] Éclair apple Yak Zebra'],
  ['added', '[empty 0] [Novels 1] Éclair Zebra Yak apple'],
  ['category', '[empty 0] [Novels 1] / Tales: apple Yak / 未分类: Éclair / 本地导入: Zebra'],
])('the shelf by %s', (key, order) => {
  expect(printed(buildShelfSections(books, groups, key))).toBe(order);
});

test.each([
  ['default', 'Zebra apple Éclair Grouped Yak'],
  ['category', 'Tales: apple Yak / 未分类: Grouped Éclair / 本地导入: Zebra'],
])('a group by %s', (key, order) => {
  expect(printed(buildGroupSections(books, key))).toBe(order);
});
