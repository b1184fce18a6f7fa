import type { RasterImage } from '../../../skia/raster_image.ts';
import { PaintSpec } from '../../layout/paint_spec.ts';
import { backgroundAssetFor, loadReaderBackground } from '../../paint/reader_background.ts';
import { ReaderSettings } from '../../settings/reader_settings.ts';

/** The colours of the pages and the picture under them. */
export class Appearance {
  private _settings = new ReaderSettings();
  private _dpr = 1;
  private _paintSpec = PaintSpec.fromTheme('white', 1);
  private _asset: string | undefined;
  private _image: RasterImage | undefined;

  constructor(private readonly _onImageLoaded: () => void) {}

  get paintSpec(): PaintSpec {
    return this._paintSpec;
  }

  /** False when nothing looks different. A background's picture comes later, by itself. */
  update(settings: ReaderSettings, devicePixelRatio: number): boolean {
    const isSame =
      settings.themeColor === this._settings.themeColor &&
      settings.background === this._settings.background &&
      devicePixelRatio === this._dpr;
    this._settings = settings;
    this._dpr = devicePixelRatio;
    if (isSame) return false;
    const asset = backgroundAssetFor(settings.background, settings.themeColor);
    if (asset !== this._asset) {
      this._asset = asset;
      this._image = undefined;
      if (asset !== undefined) void this._load(asset);
    }
    this._renew();
    return true;
  }

  private async _load(asset: string): Promise<void> {
    // The page does without a picture that can't be read.
    const image = await loadReaderBackground(asset).catch(() => undefined);
    if (!image || asset !== this._asset) return;
    this._image = image;
    this._renew();
    this._onImageLoaded();
  }

  private _renew(): void {
    this._paintSpec = PaintSpec.fromTheme(this._settings.themeColor, this._dpr, {
      backgroundStyle: this._settings.background,
      backgroundImage: this._image,
    });
  }
}
