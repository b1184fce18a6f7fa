import { Tappable } from '../controls/tappable.tsx';
import { useViewContext } from '../view_context.ts';
import { BookCover, type BookCoverProps } from './book_cover.tsx';
import styles from './continue_read_card.module.css';

interface StartedBook {
  readonly id: string;
  readonly originalTitle: string;
  readonly coverUrl: string;
  /** From 0 to 1. */
  readonly progress: number;
}

export interface ContinueReadCardProps<B> extends Pick<BookCoverProps, 'resolver' | 'headers'> {
  /** The latest first. */
  readonly books: readonly B[];
  /** Of the first book. */
  readonly todayMinutes: number;
  /** As it stands on a cover that has to be drawn. */
  readonly authorOf: (book: B) => string;
  readonly onOpen: (book: B) => void;
}

/** The book being read with its progress, and beside it the covers of other started ones. Runs from edge to edge. */
export function ContinueReadCard<B extends StartedBook>(props: ContinueReadCardProps<B>) {
  const { books, todayMinutes, resolver, headers, authorOf, onOpen } = props;
  const { tr } = useViewContext();
  const [first, ...others] = books;
  if (!first) return null;

  const cover = (book: B) => (
    <BookCover
      {...{ resolver, headers }}
      coverUrl={book.coverUrl}
      title={book.originalTitle}
      author={authorOf(book)}
      layout="fixedHeight"
    />
  );
  const alone = others.length === 0;
  const percent = Math.round(first.progress * 100);
  const card = (
    <Tappable className={styles.card} onTap={() => onOpen(first)} testId={alone ? 'home-continue' : 'home-continue-0'}>
      <div className={styles.text}>
        <div className={styles.title}>{first.originalTitle}</div>
        <div className={styles.progress}>
          {tr(`读到 ${percent}% · 今日 ${todayMinutes} 分钟`, `${percent}% read · ${todayMinutes} min today`)}
        </div>
        {/* Only the look of one: the whole card is the button. */}
        <div className={styles.go} data-testid="home-continue-button">
          <span data-testid="home-continue-button-face">{tr('继续', 'Continue')}</span>
        </div>
      </div>
      <div className={styles.cover} aria-hidden="true">
        {cover(first)}
      </div>
    </Tappable>
  );
  if (alone) return <div className={styles.single}>{card}</div>;
  return (
    <div className={styles.carousel} data-testid="home-continue-carousel">
      <div>
        {card}
        <div className={styles.others}>
          {others.map((book, index) => (
            <Tappable
              key={book.id}
              className={styles.other}
              label={book.originalTitle}
              onTap={() => onOpen(book)}
              testId={`home-continue-${index + 1}`}
            >
              {cover(book)}
            </Tappable>
          ))}
        </div>
      </div>
    </div>
  );
}
