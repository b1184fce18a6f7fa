import { BookCover, type BookCoverProps } from '../../../ui/books/book_cover.tsx';
import { RatingChoiceRow, ratingHint } from '../../../ui/books/rating_choice_row.tsx';
import { SecondaryActionButton } from '../../../ui/controls/buttons.tsx';
import { Icon } from '../../../ui/controls/icons.tsx';
import { Tappable } from '../../../ui/controls/tappable.tsx';
import { useOwned } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { MoreActions, type MoreActionsProps } from './more_actions.tsx';
import styles from './more_panel.module.css';
import { type CatalogBook, MoreState } from './more_state.ts';
import { RatingDistribution } from './rating_distribution.tsx';

export interface MorePanelProps extends MoreActionsProps {
  /** Shown until the catalogue tells better. */
  readonly book: Pick<BookCoverProps, 'title' | 'author' | 'coverUrl' | 'resolver' | 'headers'>;
  /** None for an imported book, which has no ratings. */
  readonly catalog: CatalogBook | undefined;
  readonly onOpenDetail?: (() => void) | undefined;
}

/** The open book, its ratings, and the actions that have no key of their own. */
export function MorePanel({ book, catalog, onOpenDetail, ...actions }: MorePanelProps) {
  const context = useViewContext();
  const { tr } = context;
  const state = useOwned(() => new MoreState(catalog));
  const detail = state.detail.value;
  const summary = detail?.book;
  const description = (detail?.description ?? summary?.description ?? '').trim();

  return (
    <div className={styles.panel} data-testid="more-panel">
      <div className={styles.scroll} data-testid="more-scroll">
        <Tappable className={styles.intro} testId="more-book-intro" onTap={onOpenDetail}>
          <div className={styles.book}>
            <div className={styles.cover}>
              <BookCover {...book} coverUrl={summary?.coverUrl || book.coverUrl} wordless radius={4} />
            </div>
            <div className={styles.names}>
              <h2 className={styles.twoLines}>{summary?.displayTitle ?? book.title}</h2>
              <p>{summary?.authorLine ?? book.author}</p>
            </div>
            {onOpenDetail && <Icon name="chevron-right" size={20} />}
          </div>
          {description && (
            <p className={styles.twoLines} data-testid="more-book-description">
              {description}
            </p>
          )}
          {state.loading && <p>{tr('正在加载书籍信息…', 'Loading book details…')}</p>}
        </Tappable>
        {state.detail.error !== undefined && (
          <SecondaryActionButton
            label={tr('书籍信息加载失败，点击重试', "Couldn't load book details. Tap to try again.")}
            testId="more-book-retry"
            onTap={() => void state.load()}
          />
        )}
        {catalog && (
          <section className={styles.section} data-testid="more-action-rate">
            <RatingDistribution book={summary} />
            <h3 className={styles.invitation}>{tr('我要点评此书', 'Rate this book')}</h3>
            <RatingChoiceRow
              compact
              selected={state.rating}
              enabled={state.ratingAllowed}
              busy={state.submitting}
              onRate={(choice) => void state.rate(choice)}
            />
            {!state.ratingAllowed && (
              <p className={styles.hint} data-testid="more-rate-hint">
                {ratingHint(context)}
              </p>
            )}
          </section>
        )}
        <section className={styles.section}>
          <MoreActions {...actions} />
        </section>
      </div>
    </div>
  );
}
