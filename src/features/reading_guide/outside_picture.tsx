import { type ReactNode, useEffect, useState } from 'react';
import { logFailure } from '../../common/debug_log.ts';
import { isPublicHttps } from '../../common/public_https.ts';
import { boundedCoverImage } from '../../ui/books/bounded_cover_image.ts';
import { BitmapCanvas, CoverImageSizeBuilder } from '../../ui/books/bounded_picture.tsx';

const patience = 12_000;

export interface OutsidePictureProps {
  /** May be empty. */
  readonly address: string;
  readonly label: string;
  readonly testId?: string;
  /** Shows until the picture has come, and for good when that fails or takes too long. */
  readonly children: ReactNode;
}

/** A picture of another host, loaded once it is near the screen. The browser's own cache keeps it. */
export function OutsidePicture(props: OutsidePictureProps) {
  const { address, children } = props;
  if (!isPublicHttps(address)) return children;
  return (
    <CoverImageSizeBuilder>
      {(bound) => (bound === 0 ? children : <Picture key={`${bound} ${address}`} {...props} bound={bound} />)}
    </CoverImageSizeBuilder>
  );
}

function Picture({ address, bound, label, testId, children }: OutsidePictureProps & { readonly bound: number }) {
  const [bitmap, setBitmap] = useState<ImageBitmap>();
  useEffect(() => {
    let wanted = true;
    const giveUp = () => (wanted = false);
    const timer = setTimeout(giveUp, patience);
    boundedCoverImage(address, bound).then(
      (image) => (wanted ? setBitmap(image.bitmap) : image.bitmap.close()),
      logFailure('A picture does not show'),
    );
    return () => {
      clearTimeout(timer);
      giveUp();
    };
  }, [address, bound]);
  return bitmap ? <BitmapCanvas bitmap={bitmap} label={label} testId={testId} /> : children;
}
