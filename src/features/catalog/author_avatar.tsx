/*
 * Shows an author as a button with portrait, name and number of works. A tap opens the browse page
 * for the author's id, with the original name as its title and the given language passed along.
 */
import { openBrowse } from '../../app/routes.tsx';
import { englishCount } from '../../common/format/english_count.ts';
import type { DiscoverAuthor } from '../../data/catalog/catalog_models.ts';
import { AuthorPortrait } from '../../ui/books/author_portrait.tsx';
import { useViewContext } from '../../ui/view_context.ts';
import styles from './cards.module.css';

/** Leads to an author's page. */
export function AuthorAvatar({ author, lang }: { readonly author: DiscoverAuthor; readonly lang: string | undefined }) {
  const context = useViewContext();
  const { id, originalName, works } = author;
  // The portrait is hidden from screen readers, so the button is read by its name and count of
  // works.
  return (
    <button
      type="button"
      className={styles.author}
      data-testid={`author-${id}`}
      onClick={() => void openBrowse(context, { title: originalName, lang, author: id })}
    >
      <span aria-hidden="true">
        <AuthorPortrait seed={id} size={56} />
      </span>
      <span className={styles.authorName}>{originalName}</span>
      <span className={styles.works}>{context.tr(`${works} 部作品`, englishCount(works, 'work'))}</span>
    </button>
  );
}
