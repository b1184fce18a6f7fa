/*
 * Draws an author's portrait in a square box, handing OutsidePicture the portrait's address and a
 * drawn AuthorPortrait as its child.
 */
import type { GuideAuthorPortrait } from '../../../data/reading_guide/guide_author_profile.ts';
import { AuthorPortrait } from '../../../ui/books/author_portrait.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import { OutsidePicture } from '../outside_picture.tsx';
import styles from './authors.module.css';

export interface GuideAuthorImageProps {
  readonly seed: string;
  readonly name: string;
  readonly portrait: GuideAuthorPortrait | undefined;
  /**
   * Side of the square in pixels, given to both the box and the drawn portrait so that they match.
   */
  readonly size: number;
}

export function GuideAuthorImage({ seed, name, portrait, size }: GuideAuthorImageProps) {
  const { tr } = useViewContext();
  return (
    <div className={styles.image} style={{ width: size, height: size }}>
      <OutsidePicture address={portrait?.imageUrl ?? ''} label={tr(`${name} 的肖像`, `Portrait of ${name}`)}>
        <AuthorPortrait seed={seed} size={size} />
      </OutsidePicture>
    </div>
  );
}
