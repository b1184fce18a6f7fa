import type { RasterImage } from '../../../skia/raster_image.ts';
import { PaintSpec } from '../../layout/paint_spec.ts';
import { backgroundAssetFor, loadReaderBackground } from '../../paint/reader_background.ts';
import { ReaderSettings } from '../../settings/reader_settings.ts';

/** The colours of the pages and the picture under them. */
export class Appearance {
  private _look = lookOf(new ReaderSettings(), 1);
  private _paintSpec = PaintSpec.fromTheme('white', 1);
  private _asset: string | undefined;
  private _image: RasterImage | undefined;

  constructor(private readonly _onImageLoaded: () => void) {}

  get paintSpec(): PaintSpec {
    return this._paintSpec;
  }

  /** False when nothing looks different. A background's picture comes later, by itself. */
  update(settings: ReaderSettings, devicePixelRatio: number): boolean {
    const look = lookOf(settings, devicePixelRatio);
    if (JSON.stringify(look) === JSON.stringify(this._look)) return false;
    this._look = look;
    const asset = backgroundAssetFor(look.background, look.themeColor);
    if (asset === this._asset) this._renew();
    else {
      this._asset = asset;
      void this.loadImage();
    }
    return true;
  }

  /** Also for each book: the text library that made the last picture may have gone while none was open. */
  async loadImage(): Promise<void> {
    const asset = this._asset;
    this._image = undefined;
    this._renew();
    if (asset === undefined) return;
    // The page does without a picture that can't be read.
    const image = await loadReaderBackground(asset).catch(() => undefined);
    if (!image || asset !== this._asset) return;
    this._image = image;
    this._renew();
    this._onImageLoaded();
  }

  private _renew(): void {
    const { themeColor, background, dpr } = this._look;
    this._paintSpec = PaintSpec.fromTheme(themeColor, dpr, {
      backgroundStyle: background,
      backgroundImage: this._image,
    });
  }
}

/** What the pages' look is made of, so that nothing of it changes unseen. */
function lookOf({ themeColor, background }: ReaderSettings, dpr: number) {
  return { themeColor, background, dpr };
}
