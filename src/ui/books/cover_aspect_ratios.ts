import { ChangeNotifier } from '../../common/change_notifier.ts';
import { clamp } from '../../common/clamp.ts';

export type CoverResolver = (url: string) => string;

const unmeasured = 0.7;
/** A cover beyond these is cut: its tile would be many screens high, or nothing to see. */
const [narrowest, widest] = [0.4, 2.5];

/** The shapes of the covers seen so far, width by height; grids lay out by them and follow their changes. */
export class CoverAspectRatios extends ChangeNotifier {
  private readonly _ratios = new Map<string, number>();

  of(coverUrl: string, resolver?: CoverResolver): number {
    return this._ratios.get(coverAddress(coverUrl, resolver)) ?? unmeasured;
  }

  measured(address: string, width: number, height: number): void {
    const shape = width / height;
    if (!(shape > 0) || !Number.isFinite(shape)) return;
    const ratio = clamp(shape, narrowest, widest);
    if (this._ratios.get(address) === ratio) return;
    this._ratios.set(address, ratio);
    this.notifyListeners();
  }
}

export const coverAspectRatios = new CoverAspectRatios();

/** Where a cover is to be had: a file of the device by its "local:" name, anything else as the resolver says. */
export function coverAddress(coverUrl: string, resolver?: CoverResolver): string {
  return coverUrl === '' || coverUrl.startsWith('local:') ? coverUrl : (resolver?.(coverUrl) ?? coverUrl);
}
