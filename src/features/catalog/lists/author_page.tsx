/*
 * Loads an author together with a list of books and shows an introduction above the rows. Both
 * come from one reply, so the page has either the two of them or neither. Until then the title is
 * the name passed in, and NothingYet fills the body with the loading state and a retry.
 */
import { useState } from 'react';
import { openAuthorWorks } from '../../../app/routes.tsx';
import { englishCount } from '../../../common/format/english_count.ts';
import { requireObject } from '../../../common/json_values.ts';
import { DiscoverAuthor, parseBookList } from '../../../data/catalog/catalog_models.ts';
import { AuthorPortrait } from '../../../ui/books/author_portrait.tsx';
import { PageScaffold } from '../../../ui/pages/page_scaffold.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import { DiscoverBookRow } from '../discover_book_row.tsx';
import { NothingYet } from '../nothing_yet.tsx';
import styles from './author_page.module.css';
import { useCatalogReply } from './use_catalog.ts';

export interface AuthorPageProps {
  readonly id: string;
  readonly lang: string | undefined;
  /** Shows until the author has come. */
  readonly name: string;
}

/**
 * A value takes precedence over the loading flag: once there is one, the page shows it and
 * NothingYet is gone.
 */
export function AuthorPage({ id, lang, name }: AuthorPageProps) {
  const context = useViewContext();
  const { tr } = context;
  const { value, loading, reload } = useCatalogReply(async (catalog) => {
    // A missing language is sent as an empty string.
    const json = await catalog.author(id, lang ?? '');
    return { author: DiscoverAuthor.fromJson(requireObject(json['author'])), books: parseBookList(json['books']) };
  });
  // The heading counts the books in this reply. The button beside it opens the author's works as a
  // page of their own, with the original name from the reply rather than the name passed in.
  return (
    <PageScaffold title={value?.author.originalName ?? name} wide testId="nav-browse">
      {value ? (
        <>
          <Introduction author={value.author} />
          <div className={styles.works}>
            <h2>{tr(`作品 ${value.books.length}`, englishCount(value.books.length, 'book'))}</h2>
            <button
              type="button"
              data-testid="author-all-works"
              onClick={() => void openAuthorWorks(context, id, lang, value.author.originalName)}
            >
              {tr('全部作品 ›', 'All works ›')}
            </button>
          </div>
          {value.books.map((book) => (
            <DiscoverBookRow key={book.id} book={book} />
          ))}
        </>
      ) : (
        <NothingYet loading={loading} onRetry={reload} />
      )}
    </PageScaffold>
  );
}

/**
 * The original name is the heading. The other name appears below it only if it differs, so an
 * author with the same name in both fields isn't named twice. Life line and biography are left out
 * when empty.
 */
function Introduction({ author }: { readonly author: DiscoverAuthor }) {
  const { id, name, originalName, lifeLine, bio } = author;
  const { tr } = useViewContext();
  // The biography starts collapsed. Collapsing is a matter of the CSS class; the full text is in
  // the page either way.
  const [expanded, setExpanded] = useState(false);
  return (
    <>
      <div className={styles.card}>
        <AuthorPortrait seed={id} size={72} />
        <div>
          <h2>{originalName}</h2>
          {name && name !== originalName && <p className={styles.name}>{name}</p>}
          {lifeLine && <p className={styles.life}>{lifeLine}</p>}
        </div>
      </div>
      {bio && (
        <div className={styles.bio}>
          <p className={expanded ? undefined : styles.collapsed}>{bio}</p>
          <button type="button" aria-expanded={expanded} onClick={() => setExpanded(!expanded)}>
            {expanded ? tr('收起', 'Show less') : tr('展开', 'Show more')}
          </button>
        </div>
      )}
    </>
  );
}
