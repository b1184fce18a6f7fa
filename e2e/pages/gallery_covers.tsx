/*
 * Paints cover files and shows them on a page of books that can be opened or selected.
 * `paintCovers` must have finished before the page reads a `local:books/` address, since the files
 * exist from then on. On the page, a tap opens a book until a long press starts a selection, after
 * which taps add and remove books. Below the grid stand covers at fixed sizes, portraits and shelf
 * icons.
 */
import { useState } from 'react';
import type { Files } from '../../src/platform/storage/files.ts';
import { AuthorPortrait } from '../../src/ui/books/author_portrait.tsx';
import { BookCover, type BookCoverProps } from '../../src/ui/books/book_cover.tsx';
import { BookGridTile } from '../../src/ui/books/book_grid_tile.tsx';
import { BookMasonryGrid } from '../../src/ui/books/book_masonry_grid.tsx';
import { BookshelfIcon } from '../../src/ui/controls/bookshelf_icon.tsx';
import { AppCard } from '../../src/ui/pages/app_card.tsx';
import { PageScaffold } from '../../src/ui/pages/page_scaffold.tsx';
import { useViewContext } from '../../src/ui/view_context.ts';

/** Covers of three shapes, as files of the device. */
export async function paintCovers(files: Files): Promise<void> {
  // Width to height is 1 for the first, about 0.62 for the second and 0.70 for the third, so
  // layouts meet covers that are wider and narrower than usual.
  const shapes = [
    ['wide', 900, 900, '#d9b44a'],
    ['tall', 800, 1300, '#2f5d62'],
    ['usual', 1000, 1430, '#b5483a'],
  ] as const;
  for (const [name, width, height, color] of shapes) {
    const canvas = new OffscreenCanvas(width, height);
    const pen = canvas.getContext('2d')!;
    pen.fillStyle = color;
    pen.fillRect(0, 0, width, height);
    pen.fillStyle = '#fff8e7';
    pen.beginPath();
    // An end angle of 7 is more than a full turn of about 6.28, so the circle closes. For the 900
    // by 900 cover its centre is at 450, 360 and its radius is 252.
    pen.arc(width / 2, height * 0.4, width * 0.28, 0, 7);
    pen.fill();
    pen.fillRect(width * 0.15, height * 0.82, width * 0.7, 24);
    // Each write is awaited, so all three files are there when the function resolves, and a failed
    // write rejects it. The name has to match the `file` of a book below.
    await files.write('documents', `books/${name}.png`, await canvas.convertToBlob());
  }
}

/**
 * A book names its `file` instead of a `coverUrl`, which the page derives. `status` holds the
 * Chinese text first and the English second, and the page picks by that order.
 */
interface Book extends Omit<BookCoverProps, 'coverUrl'> {
  readonly file?: string;
  readonly status: [string, string];
}

const books: readonly Book[] = [
  { title: 'War and Peace', author: 'Leo Tolstoy', status: ['读到 12%', '12% read'], pinned: true },
  { title: '红楼梦', author: '曹雪芹', status: ['已读完', 'Finished'], finished: true },
  { title: 'Twenty Thousand Leagues under the Seas', author: 'Jules Verne', file: 'tall', status: ['未读', 'Unread'] },
  { title: 'Der Prozess', author: 'Franz Kafka', file: 'wide', status: ['读到 3%', '3% read'], cloud: true },
  { title: 'Pride and Prejudice', author: 'Jane Austen', status: ['未读', 'Unread'], cloud: true },
  { title: 'L’Étranger', author: 'Albert Camus', file: 'usual', status: ['读到 80%', '80% read'] },
  { title: '吾輩は猫である', author: '夏目漱石', status: ['未读', 'Unread'] },
  { title: 'The Strange Case of Dr Jekyll and Mr Hyde', author: 'Robert Louis Stevenson', status: ['未读', 'Unread'] },
  {
    title: 'Don Quijote',
    author: 'Miguel de Cervantes',
    status: ['读到 41%', '41% read'],
    finished: true,
    pinned: true,
  },
];

export function CoversPage() {
  const { tr, isEnglish } = useViewContext();
  // Undefined means that no selection is going on. An empty list means that one is, with nothing
  // chosen yet.
  const [selected, setSelected] = useState<readonly string[] | undefined>();
  const [opened, setOpened] = useState('');

  // Removing the last chosen book leaves an empty list, not undefined, so the page stays in
  // selection mode and the next tap selects again instead of opening.
  const tap = (title: string) => {
    if (!selected) setOpened(title);
    else setSelected(selected.includes(title) ? selected.filter((other) => other !== title) : [...selected, title]);
  };
  // A long press sets the selection to that one book and drops what was chosen before. One of the
  // small covers names `missing.png`, which `paintCovers` does not write, to show a cover whose
  // file is absent.
  return (
    <PageScaffold title={tr('书籍', 'Books')} padding="8px 16px 32px">
      <BookMasonryGrid>
        {books.map(({ file, status, ...book }) => {
          // A book without a file gets an empty address. With `file` set to `tall`, it becomes
          // `local:books/tall.png`.
          const coverUrl = file ? `local:books/${file}.png` : '';
          return (
            <BookGridTile
              key={book.title}
              title={book.title}
              status={status[isEnglish ? 1 : 0]}
              coverUrl={coverUrl}
              testId={`book-${book.title}`}
              cover={
                <BookCover
                  {...book}
                  coverUrl={coverUrl}
                  selecting={selected !== undefined}
                  selected={selected?.includes(book.title) ?? false}
                />
              }
              onTap={() => tap(book.title)}
              onLongPress={() => setSelected([book.title])}
            />
          );
        })}
      </BookMasonryGrid>
      <p data-testid="opened-book" style={{ padding: '12px 0', fontSize: 13 }}>
        {opened}
      </p>
      <AppCard>
        <div style={{ display: 'flex', alignItems: 'center', gap: 14, height: 104 }}>
          <BookCover coverUrl="local:books/tall.png" title="" author="" layout="fixedHeight" />
          <BookCover coverUrl="local:books/wide.png" title="" author="" layout="fixedHeight" />
          <div style={{ width: 44, height: 62 }}>
            <BookCover coverUrl="" title="" author="" radius={4} />
          </div>
          <div style={{ width: 44, height: 62 }}>
            <BookCover coverUrl="local:missing.png" title="Emma" author="Jane Austen" radius={4} />
          </div>
        </div>
      </AppCard>
      <AppCard margin="12px 0 0">
        <div style={{ display: 'flex', alignItems: 'center', gap: 16 }}>
          {['', 'austen', 'kafka', 'lu-xun'].map((seed) => (
            <AuthorPortrait key={seed} seed={seed} size={48} />
          ))}
          <BookshelfIcon style="added" />
          <BookshelfIcon style="add" color="var(--accent)" size={32} />
        </div>
      </AppCard>
    </PageScaffold>
  );
}
