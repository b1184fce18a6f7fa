import { cssColor } from '../../common/color.ts';
import { type ReaderBackground, type ReaderThemeColor, readerThemeColors } from '../settings/reader_options.ts';
import { backgroundAssetFor, backgroundUrl } from './reader_background.ts';

interface ReaderBackgroundPreviewProps {
  readonly theme: ReaderThemeColor;
  readonly background: ReaderBackground;
}

/** A background as the panels offer it. Fills the space it is given. */
export function ReaderBackgroundPreview({ theme, background }: ReaderBackgroundPreviewProps) {
  // The page itself is too dark there to be told from the panel.
  const isPlainNight = background === 'plain' && theme === 'night';
  const color = cssColor(isPlainNight ? 0xff242d38 : readerThemeColors[theme].pageColor);
  const asset = backgroundAssetFor(background, theme);
  const isMoon = background === 'moon';
  return (
    <div style={{ width: '100%', height: '100%', overflow: 'hidden', backgroundColor: color }}>
      {asset && (
        <div
          style={{
            width: '100%',
            height: '100%',
            backgroundImage: `url("${backgroundUrl(asset)}")`,
            backgroundSize: 'cover',
            backgroundPosition: isMoon ? 'top right' : 'bottom',
            transform: isMoon ? 'scale(1.6)' : undefined,
            transformOrigin: 'top right',
          }}
        />
      )}
    </div>
  );
}
