/*
 * Shows the parts that lists of books are made of, filled with three fixed books and five levels.
 * The chosen level lives in one state, so the chips, the filter menu and the pill move together.
 * The rating is shared in the same way by the large and the compact row. Covers are built once per
 * render and handed to the cards and rows by position.
 */
import { useState } from 'react';
import { BookCover } from '../../src/ui/books/book_cover.tsx';
import { BookListRow } from '../../src/ui/books/book_list_row.tsx';
import { CategoryCard } from '../../src/ui/books/category_card.tsx';
import { ChoiceChipsGrid } from '../../src/ui/books/choice_chips_grid.tsx';
import { ContinueReadCard } from '../../src/ui/books/continue_read_card.tsx';
import { FilterMenu } from '../../src/ui/books/filter_menu.tsx';
import { LevelCard } from '../../src/ui/books/level_card.tsx';
import { LevelPill } from '../../src/ui/books/level_pill.tsx';
import { RatingChoiceRow } from '../../src/ui/books/rating_choice_row.tsx';
import { RatingLine } from '../../src/ui/books/rating_line.tsx';
import { PageScaffold } from '../../src/ui/pages/page_scaffold.tsx';
import { useViewContext } from '../../src/ui/view_context.ts';

/**
 * The position doubles as the count on the level cards, so A2 shows 0 and C2 shows 4.
 */
const levels = ['A2', 'B1', 'B2', 'C1', 'C2'];
/**
 * One book has no cover and two name files that `paintCovers` writes before the gallery renders.
 * The title becomes the `id`, which serves as the React key, so titles must differ.
 */
const books = [
  { originalTitle: 'The Strange Case of Dr Jekyll and Mr Hyde', author: 'Robert Louis Stevenson', coverUrl: '' },
  { originalTitle: 'Der Prozess', author: 'Franz Kafka', coverUrl: 'local:books/wide.png' },
  { originalTitle: 'Don Quijote', author: 'Miguel de Cervantes', coverUrl: 'local:books/tall.png' },
].map((book) => ({ ...book, id: book.originalTitle, progress: 0.125 }));

/**
 * One shared handler for parts that need a callback but have nothing to do here.
 */
const nothing = () => {};

export function BookListsPage() {
  const { tr } = useViewContext();
  const [level, setLevel] = useState('B1');
  // The empty string is a real choice, "All lengths", and also what leaves the length filter
  // inactive.
  const [length, setLength] = useState('');
  // Undefined until a rating is chosen, so both rows begin with nothing selected.
  const [rating, setRating] = useState<string>();
  // Level codes read the same in both languages, so the value serves as its own label.
  const levelOptions = levels.map((value) => ({ value, label: value }));
  const lengthOptions = [
    { value: '', label: tr('全部篇幅', 'All lengths') },
    { value: 'short', label: tr('短篇', 'Short') },
    { value: 'long', label: tr('长篇', 'Long') },
  ];
  const levelName = tr('难度', 'Level');
  // Kept in the order of `books`, because the rows below take `covers[index]` and the category
  // cards take the first and the third. A reordered list would also change the pictures on those
  // cards.
  const covers = books.map(({ id, coverUrl, author }) => <BookCover key={id} {...{ coverUrl, author }} title={id} />);

  // The first continue card gets a single book and 0 minutes, the second all three and 12. Rows
  // differ by position: the first has a rating of 0.875 and a Chinese subtitle, the others have no
  // rating and repeat their title. Reader counts come out as 0, 64 and 128.
  return (
    <PageScaffold
      title={tr('书单', 'Book lists')}
      padding="8px 0 32px"
      wide
      barBottom={
        <>
          <ChoiceChipsGrid label={levelName} items={levelOptions} columns={4} selected={level} onSelect={setLevel} />
          <FilterMenu
            filters={[
              {
                id: 'level',
                label: levelName,
                active: true,
                options: levelOptions,
                selected: level,
                onSelect: setLevel,
              },
              {
                id: 'length',
                label: tr('篇幅', 'Length'),
                active: length !== '',
                options: lengthOptions,
                selected: length,
                onSelect: setLength,
              },
            ]}
          />
        </>
      }
    >
      <ContinueReadCard authorOf={({ author }) => author} books={books.slice(1, 2)} todayMinutes={0} onOpen={nothing} />
      <ContinueReadCard authorOf={({ author }) => author} books={books} todayMinutes={12} onOpen={nothing} />
      <div style={{ display: 'flex', gap: 10, padding: '0 16px 12px', overflowX: 'auto' }}>
        <div>
          <LevelPill cefr={level} onTap={nothing} testId="pill" />
        </div>
        {levels.map((code, index) => (
          <LevelCard key={code} code={code} label={tr('中阶', 'Intermediate')} count={index} onTap={nothing} />
        ))}
      </div>
      <div style={{ display: 'grid', gridTemplateColumns: '1fr 1fr', gap: 12, padding: '0 16px' }}>
        <CategoryCard name={tr('奇幻童话', 'Fantasy & fairy tales')} count={14} cover={covers[0]} onTap={nothing} />
        <CategoryCard name={tr('传记', 'Biography')} count={1} cover={covers[2]} onTap={nothing} />
      </div>
      {books.map(({ id, author }, index) => (
        <BookListRow
          key={id}
          cover={covers[index]}
          title={id}
          subtitle={index === 0 ? '化身博士' : id}
          author={author}
          status={<RatingLine rate={index === 0 ? 0.875 : undefined} badge="神作" text="B2 · 120,000" />}
          readerCount={index * 64}
          onTap={nothing}
        />
      ))}
      <div style={{ display: 'grid', gap: 12, padding: 16 }}>
        <RatingChoiceRow large selected={rating} onRate={setRating} />
        <RatingChoiceRow compact selected={rating} onRate={setRating} />
      </div>
    </PageScaffold>
  );
}
