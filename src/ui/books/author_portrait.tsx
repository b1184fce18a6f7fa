/*
 * Draws a round placeholder with a white pen on a tint taken from the seed, announced to screen
 * readers as one image. The pen scales with the circle: a size of 50 gets an icon of 28.
 */
import { cssColor } from '../../common/color.ts';
import { Icon } from '../controls/icons.tsx';
import { AppPalette } from '../palette.ts';
import { useViewContext } from '../view_context.ts';

/** Stands for an author without a picture. */
export function AuthorPortrait({ seed, size }: { readonly seed: string; readonly size: number }) {
  const { tr } = useViewContext();
  return (
    <div
      role="img"
      aria-label={tr('作者插画占位', 'Author illustration')}
      style={{
        display: 'grid',
        placeItems: 'center',
        width: size,
        height: size,
        borderRadius: '50%',
        background: cssColor(AppPalette.authorTint(seed)),
        color: '#fff',
      }}
    >
      <Icon name="pen" size={Math.round(size * 0.56)} />
    </div>
  );
}
