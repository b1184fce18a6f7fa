import type { CSSProperties } from 'react';
import { parseUrl } from '../../common/parse_url.ts';
import { Icon } from '../controls/icons.tsx';
import { useSelected } from '../use_notifier.ts';
import { useViewContext } from '../view_context.ts';
import styles from './book_cover.module.css';
import { BoundedPicture, CoverImageSizeBuilder } from './bounded_picture.tsx';
import { coverAddress, coverAspectRatios, type CoverResolver } from './cover_aspect_ratios.ts';

/** `fixedBox` fills its place; the others take one side from it and the other from the cover's own shape. */
export type BookCoverLayout = 'fixedBox' | 'fixedHeight' | 'fixedWidth';

export interface BookCoverProps {
  /** A web address or path, or "local:" and a path under the documents folder; may be empty. */
  readonly coverUrl: string;
  readonly title: string;
  readonly author: string;
  readonly layout?: BookCoverLayout;
  readonly resolver?: CoverResolver | undefined;
  /** Credentials, sent only to the service's own address. */
  readonly headers?: (() => Promise<Record<string, string>>) | undefined;
  readonly radius?: number;
  /** For a cover beside its title: a drawn one has the book's colour, but no words. */
  readonly wordless?: boolean;
  /** The book is not on the device. */
  readonly cloud?: boolean;
  readonly finished?: boolean;
  readonly pinned?: boolean;
  readonly selecting?: boolean;
  readonly selected?: boolean;
}

export function BookCover(props: BookCoverProps) {
  const { coverUrl, title, author, layout = 'fixedBox', resolver, headers, radius = 6, wordless } = props;
  const { tr } = useViewContext();
  const aspectRatio = useSelected(coverAspectRatios, () =>
    layout === 'fixedBox' ? undefined : coverAspectRatios.of(coverUrl, resolver),
  );
  const address = coverAddress(coverUrl, resolver);
  const style: CSSProperties = { borderRadius: radius, aspectRatio };

  const placeholder = <DrawnCover cloth={clothOf(title)} {...(!wordless && { title, author })} />;
  return (
    <div className={`${styles.cover} ${styles[layout]}`} style={style}>
      {address === '' ? (
        placeholder
      ) : (
        <CoverImageSizeBuilder>
          {(bound) => (
            <BoundedPicture
              address={address}
              bound={bound}
              headers={belongsToService(address, resolver) ? headers : undefined}
              placeholder={placeholder}
              label={wordless ? undefined : title || undefined}
              onLoad={({ width, height }) => coverAspectRatios.measured(address, width, height)}
            />
          )}
        </CoverImageSizeBuilder>
      )}
      {props.finished && <span className={styles.finished}>{tr('读完', 'Finished')}</span>}
      {props.pinned && (
        <span className={`${styles.badge} ${styles.pin}`}>
          <Icon name="pin" size={14} />
        </span>
      )}
      {props.cloud && !props.selecting && (
        <span className={`${styles.badge} ${styles.cloud}`}>
          <Icon name="cloud" size={15} />
        </span>
      )}
      {props.selected && <span className={styles.darkened} />}
      {props.selecting && (
        <span className={styles.mark} data-selected={props.selected}>
          {props.selected && <Icon name="check" size={16} />}
        </span>
      )}
    </div>
  );
}

BookCover.aspectRatioFor = (coverUrl: string, resolver?: CoverResolver): number =>
  coverAspectRatios.of(coverUrl, resolver);

function belongsToService(address: string, resolver: CoverResolver | undefined): boolean {
  const origin = (url: string) => parseUrl(url, location.href)?.origin;
  return resolver !== undefined && origin(address) === origin(resolver('/'));
}

const cloths = ['#35596f', '#7a4b4b', '#4f6b52', '#6a5a86', '#8a6a3f', '#3f6a6b', '#84566c', '#53607a'];

/** By the title alone, which is all that some lists know of a book. */
function clothOf(title: string): string {
  let hash = 0;
  for (const character of title) hash = (hash * 31 + character.codePointAt(0)!) >>> 0;
  return cloths[hash % cloths.length]!;
}

type DrawnCoverProps = { readonly cloth: string } & Partial<Pick<BookCoverProps, 'title' | 'author'>>;

function DrawnCover({ cloth, title: whole = '', author }: DrawnCoverProps) {
  // More never fits, and a title from a file or the service may be of any length.
  const title = whole.slice(0, 200);
  const longestWord = Math.max(1, ...title.split(/[^\p{LC}'’]/u).map((word) => word.length));
  return (
    <div className={styles.drawn} style={{ '--cloth': cloth, '--letters': longestWord }}>
      <div className={styles.page}>
        {title ? <span className={styles.title}>{title}</span> : <Icon name="book" size={20} />}
        {author && <span className={styles.author}>{author}</span>}
      </div>
    </div>
  );
}
