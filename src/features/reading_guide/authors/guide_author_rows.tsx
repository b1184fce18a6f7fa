/*
 * Lists authors as tappable rows with portrait, names, known facts and the number of collected
 * books. An author may come without a profile; the row then makes do with the name and the count.
 * A tap goes up through onAuthor as a name and an id.
 */
import { englishCount } from '../../../common/format/english_count.ts';
import type { GuideAuthor } from '../../../data/reading_guide/guide_browse_page.ts';
import { Icon } from '../../../ui/controls/icons.tsx';
import { Tappable } from '../../../ui/controls/tappable.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import { localizedName, readingGuideDeviceLocale } from '../guide_locale.ts';
import { authorFacts } from './author_facts.ts';
import styles from './authors.module.css';
import { GuideAuthorImage } from './guide_author_image.tsx';

export interface GuideAuthorRowsProps {
  readonly authors: readonly GuideAuthor[];
  /**
   * The id is empty for an author without a profile, so a receiver has to be ready to go by the
   * name.
   */
  readonly onAuthor: (author: { readonly name: string; readonly id: string }) => void;
}

export function GuideAuthorRows({ authors, onAuthor }: GuideAuthorRowsProps) {
  return (
    <div className={styles.rows}>
      {authors.map((author) => (
        <GuideAuthorRow
          key={author.key}
          author={author}
          onTap={() => onAuthor({ name: author.name, id: author.profile?.id ?? '' })}
        />
      ))}
    </div>
  );
}

function GuideAuthorRow({ author, onTap }: { readonly author: GuideAuthor; readonly onTap: () => void }) {
  const context = useViewContext();
  const locale = readingGuideDeviceLocale(context);
  const { key, name, profile, itemCount } = author;
  // Undefined without a profile; both the spoken label and the second name line leave it out then.
  const otherName = profile && localizedName(profile, locale);
  const count = context.tr(`已收录 ${itemCount} 本`, englishCount(itemCount, 'book'));
  // The count comes last and is always there, so this line is never empty. An author without a
  // profile and with 3 books shows just "已收录 3 本" in Chinese.
  const facts = [...(profile ? authorFacts(profile, locale) : []), count].join(' · ');
  // The spoken label joins name, other name and facts into one phrase, skipping what is missing so
  // that no stray commas are left.
  return (
    <Tappable
      className={styles.row}
      label={[name, otherName, facts].filter(Boolean).join(context.tr('，', ', '))}
      onTap={onTap}
      testId={`guide-author-${key}`}
    >
      <GuideAuthorImage seed={key} name={name} portrait={profile?.portrait} size={40} />
      <div className={styles.names}>
        <strong>{name}</strong>
        {otherName && <span>{otherName}</span>}
        <small>{facts}</small>
      </div>
      <Icon name="chevron-right" size={18} />
    </Tappable>
  );
}
