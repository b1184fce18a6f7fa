import type { ReactNode } from 'react';
import { ScopedCover } from '../../../app/scoped_cover.tsx';
import { IconButton } from '../../../ui/controls/buttons.tsx';
import { Icon } from '../../../ui/controls/icons.tsx';
import { entrance } from '../../../ui/entrance.ts';
import { VunaSearchField } from '../../../ui/forms/vuna_search_field.tsx';
import { WideBody } from '../../../ui/pages/wide_body.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import { type ListedBook, shownTitle } from './listed_book.ts';
import styles from './lists.module.css';
import type { OwnerListState } from './owner_list_state.ts';

interface SearchProps {
  readonly state: Pick<OwnerListState<unknown>, 'searching' | 'query' | 'search' | 'toggleSearch'>;
  readonly testId: string;
}

export const tabLabel = (label: string, count: number): string => (count > 0 ? `${label}(${count})` : label);

export function TwoLineTitle({
  title,
  subtitle,
  testIds,
}: {
  readonly title: string;
  readonly subtitle: string;
  readonly testIds: readonly [string, string];
}) {
  return (
    <div className={styles.title}>
      <h1 {...entrance} data-testid={testIds[0]}>
        {title}
      </h1>
      <p data-testid={testIds[1]}>{subtitle}</p>
    </div>
  );
}

export function SearchToggle({ state, testId }: SearchProps) {
  const { tr } = useViewContext();
  return (
    <IconButton
      icon={state.searching ? 'search-off' : 'search'}
      size={22}
      tooltip={state.searching ? tr('关闭搜索', 'Close search') : tr('搜索', 'Search')}
      testId={testId}
      onTap={state.toggleSearch}
    />
  );
}

/** What stays under the bar: the search field while it is on, and the tabs. */
export function ListHead({
  state,
  testId,
  dimmed = false,
  children,
}: SearchProps & { readonly dimmed?: boolean; readonly children: ReactNode }) {
  const { tr } = useViewContext();
  return (
    <WideBody maxWidth={720}>
      <div className={styles.head} inert={dimmed}>
        {state.searching && (
          <VunaSearchField
            value={state.query}
            hint={tr('搜索书名', 'Search book titles')}
            onChange={state.search}
            autoFocus
            testId={testId}
            clearTestId="search-field-clear"
          />
        )}
        {children}
      </div>
    </WideBody>
  );
}

export interface BookCardProps {
  readonly book: ListedBook;
  readonly heading: ReactNode;
  readonly footnote: string;
  /** Only while books are being selected. */
  readonly selected?: boolean | undefined;
  readonly testId: string;
  readonly onTap: () => void;
}

export function BookCard({ book, heading, footnote, selected, testId, onTap }: BookCardProps) {
  const context = useViewContext();
  const title = shownTitle(context, book);
  return (
    <button type="button" className={styles.card} aria-pressed={selected} data-testid={testId} onClick={onTap}>
      <span className={styles.lines}>
        <span className={styles.heading}>{heading}</span>
        <span className={styles.bookTitle}>{context.tr(`《${title}》`, title)}</span>
        <span className={styles.footnote}>{footnote}</span>
      </span>
      <span className={styles.cover}>
        <ScopedCover coverUrl={book.coverUrl} title={title} />
      </span>
      {selected !== undefined && (
        <span className={styles.check} data-testid={`reading-check-${book.id}`}>
          {selected && <Icon name="check" size={14} strokeWidth={2.6} />}
        </span>
      )}
    </button>
  );
}
