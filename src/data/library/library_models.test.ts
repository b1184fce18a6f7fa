/*
 * Runs shelf JSON through the models' readers and writers. Loose input is brought into one form, a
 * name of the wrong type stops the read of the whole shelf, and what is written can be read back
 * with the same values.
 */
import { expect, test } from 'vitest';
import { ShelfOp, ShelfSnapshot } from './library_models.ts';

const book = {
  id: 12,
  title: 'Emma',
  title_zh: '爱玛',
  lang: ' EN ',
  category: { id: 3, name: 'Novels' },
  rating: { good_count: '12', recommend_pct: 87, badge: 'A' },
  author_info: { name: '简·奥斯汀', name_orig: 'Jane Austen' },
  first_published: 1815,
};

test('a shelf reads leniently and comes back from storage with the same values', () => {
  const shelf = ShelfSnapshot.fromJson({
    groups: [{ id: 7, name: 'Read next', sort: '2' }, { name: 'without an id' }, 'no object'],
    items: [
      { book, group_id: 7, pinned_at: '2026-03-07T08:05:30Z', added_at: 'soon' },
      { book: { title: 'without an id' } },
    ],
  });
  // The group without an id and the bare string are both dropped; the text '2' becomes the number
  // 2, and the missing count 0.
  expect(shelf.groups).toMatchObject([{ id: '7', name: 'Read next', sort: 2, count: 0 }]);
  const [item] = shelf.items;
  // 'soon' is no time, so the epoch stands in for it. Month 2 is March.
  expect(item).toMatchObject({
    groupId: '7',
    addedAt: new Date(0),
    pinnedAt: new Date(Date.UTC(2026, 2, 7, 8, 5, 30)),
  });
  expect(item!.book).toMatchObject({ id: '12', lang: 'en', goodCount: 12, fairCount: undefined, recommendRate: 0.87 });
  expect([item!.book.translatedTitleZh, item!.book.authorLine]).toEqual(['爱玛', '简·奥斯汀 Jane Austen']);
  expect(ShelfSnapshot.fromJson(JSON.parse(JSON.stringify(shelf.toJson())))).toEqual(shelf);
});

test('a name that is no text makes the whole shelf unreadable', () => {
  expect(() => ShelfSnapshot.fromJson({ groups: [{ id: '7', name: 7 }] })).toThrow(TypeError);
});

test('a shelf change keeps what it has and writes nothing more', () => {
  const stored = { op: 'move', book_ids: ['3', '4'], group_id: 'tmp:1' };
  // The number 3 becomes '3', the empty id goes, and 'yes' is not `true`, so no migration member
  // is written.
  expect(ShelfOp.fromJson({ ...stored, book_ids: [3, '', '4'], migration: 'yes' }).toJson()).toEqual(stored);
});
