/*
 * Draws a cover from title and author and lets the work's picture take its place. The drawn face
 * is handed to `OutsidePicture` as its children, and that component decides which of the two is
 * seen. The colours come from a hash of the seed, so a work keeps its look without anything being
 * stored.
 */
import type { GuideItem } from '../../data/reading_guide/guide_item.ts';
import { useViewContext } from '../../ui/view_context.ts';
import { OutsidePicture } from './outside_picture.tsx';
import styles from './reading_guide_cover.module.css';
import { shrinkToFit } from './shrink_to_fit.ts';

/**
 * Pairs of colours for the `--colors` property. The hash is reduced by the length of this list, so
 * adding or removing an entry can give existing works other colours.
 */
const gradients = [
  '#426f69, #203f3d',
  '#b07456, #704332',
  '#526b91, #293f61',
  '#965a67, #5a3046',
  '#ad8850, #74542c',
  '#7f739c, #4b405f',
  '#64805b, #364e36',
  '#747b98, #424a66',
];

export interface ReadingGuideCoverProps {
  readonly title: string;
  readonly author: string;
  /** Chooses the colours of the text cover. */
  readonly seed: string;
  /** May be empty. */
  readonly imageUrl: string;
}

/** A work's picture, whole; before it and without it a drawn cover with title and author. */
export function ReadingGuideCover({ seed, imageUrl, ...texts }: ReadingGuideCoverProps) {
  const { tr } = useViewContext();
  // A title of blanks counts as missing, so neither the face nor the spoken name is left empty.
  const title = texts.title.trim() || tr('未命名书籍', 'Untitled book');
  const author = texts.author.trim();
  // Starts with its own colon to follow either label: "Text cover" with Emma and Jane Austen gives
  // "Text cover: Emma, by Jane Austen". An empty author adds nothing.
  const names = tr(`：${title}${author && `；作者：${author}`}`, `: ${title}${author && `, by ${author}`}`);
  return (
    <div className={styles.cover}>
      <OutsidePicture
        address={imageUrl}
        label={tr('来源书封', 'Book cover') + names}
        testId={`reading-guide-cover-image-${imageUrl}`}
      >
        <div
          className={styles.face}
          style={{ '--colors': gradients[colorIndex(seed)] }}
          role="img"
          aria-label={tr('文字书封', 'Text cover') + names}
          data-testid="reading-guide-cover-face"
        >
          <div ref={shrinkToFit} className={styles.title}>
            <div>{title}</div>
          </div>
          <div className={styles.rule} />
          {author && (
            <div ref={shrinkToFit} className={styles.author}>
              <div>{author}</div>
            </div>
          )}
        </div>
      </OutsidePicture>
    </div>
  );
}

export function WorkCover({ item: { title, author, workId, cover } }: { readonly item: GuideItem }) {
  return <ReadingGuideCover title={title} author={author} seed={workId} imageUrl={cover?.imageUrl ?? ''} />;
}

function colorIndex(seed: string): number {
  let hash = 0;
  // The mask keeps the low 31 bits, so the number is never negative and the remainder is a valid
  // index. For "ab": 97, then 97 * 31 + 98 = 3105, and 3105 % 8 = 1, the second pair. An empty
  // seed stays 0 and takes the first.
  for (let i = 0; i < seed.length; i++) hash = (hash * 31 + seed.charCodeAt(i)) & 0x7fffffff;
  return hash % gradients.length;
}
