import { clamp } from '../../common/clamp.ts';
import type { ComputedStyle, TextStyleSpec } from './computed_style.ts';
import type { ElementStyle } from './element_style.ts';

/** As shares of the text's size. Closer letters would lie over each other, and wider ones be no words any more. */
const closest = -0.15;
const widest = 3;

/** Makes equal styles one object, so that a section carries each only once. */
export class StylePool {
  private readonly _blocks = new Map<string, ComputedStyle>();
  private readonly _texts = new Map<string, TextStyleSpec>();
  private readonly _textsOf = new Map<ElementStyle, [plain?: TextStyleSpec, link?: TextStyleSpec]>();

  block(style: ComputedStyle): ComputedStyle {
    return pooled(this._blocks, style);
  }

  text(style: ElementStyle, isLink: boolean): TextStyleSpec {
    let known = this._textsOf.get(style);
    if (!known) this._textsOf.set(style, (known = []));
    return (known[isLink ? 1 : 0] ??= pooled(this._texts, {
      fontSize: style.fontSize,
      fontWeight: style.fontWeight,
      italic: style.italic,
      fontFamilies: style.fontFamilies,
      decoration: style.decoration,
      // Books lower the letters only to have them all as small capitals, which the app doesn't draw.
      transform: style.smallCaps && style.transform === 'lowercase' ? 'none' : style.transform,
      letterSpacing: clamp(style.letterSpacing, closest * style.fontSize, widest * style.fontSize),
      wordSpacing: clamp(style.wordSpacing, closest * style.fontSize, widest * style.fontSize),
      isLink,
      script: style.script,
    }));
  }
}

function pooled<T>(pool: Map<string, T>, value: T): T {
  const key = JSON.stringify(value);
  const known = pool.get(key);
  if (known) return known;
  pool.set(key, value);
  return value;
}
