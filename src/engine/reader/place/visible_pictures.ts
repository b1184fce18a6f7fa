import { type Rect, shiftRect } from '../../../common/geometry.ts';
import type { ImageBox, InlineImage } from '../../box/boxes.ts';
import type { BlockLayout } from '../../layout/block_layout.ts';
import type { PageFragment } from '../../layout/page_layout.ts';
import { overlaps, textFragmentsOf } from './text_fragments.ts';

interface VisiblePicture {
  /** For a picture in a table, its cell's layout. */
  readonly block: BlockLayout;
  readonly picture: ImageBox | InlineImage;
  readonly rect: Rect;
}

/** The pictures that the fragments show, alone or within their text. */
export function picturesOf(fragments: readonly PageFragment[]): VisiblePicture[] {
  const alone = fragments.filter(({ block }) => block.box.kind === 'image');
  return [...alone, ...textFragmentsOf(fragments)].flatMap(({ block, offset, rect: shown }) => {
    const { box, pictures } = block;
    const own = (box.kind === 'paragraph' ? box.items : [box]).filter((each) => each.kind === 'image');
    return pictures
      .map(({ rect }, i) => ({ block, picture: own[i]!, rect: shiftRect(rect, offset.x, offset.y) }))
      .filter(({ rect }) => overlaps(rect, shown));
  });
}
