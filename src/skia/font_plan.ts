import { type FontFile, fileFor, hasCharacter, isShipped } from './font_files.ts';

/** A way that some text is set: the families asked for, as a style sheet writes them. */
export interface FontUse {
  readonly names: readonly string[];
  readonly bold: boolean;
  readonly italic: boolean;
}

type Kind = 'serif' | 'sans' | 'mono';

const plain: Readonly<Record<Kind, string>> = {
  serif: 'Noto Serif',
  sans: 'Noto Sans',
  mono: 'DejaVu Sans Mono',
};

/** Families that devices have and we may not ship, and what stands in for them. */
const standIns = new Map<string, string>([
  ...['serif', 'georgia', 'times new roman', 'times', 'palatino', 'baskerville'].map((n) => [n, plain.serif] as const),
  ...['sans-serif', 'helvetica neue', 'helvetica', 'roboto', 'arial', 'verdana', 'tahoma', 'system-ui'].map(
    (n) => [n, plain.sans] as const,
  ),
  ...['monospace', 'menlo', 'courier new', 'courier', 'monaco', 'consolas'].map((n) => [n, plain.mono] as const),
  ['noto serif', plain.serif],
  ['noto sans', plain.sans],
  ['charis', 'Charis SIL'],
  ['charis sil', 'Charis SIL'],
  ['source serif 4', 'Source Serif 4'],
]);

const rareChinese = [1, 2, 3, 4].map((part) => `Noto Serif SC Rare ${part}`);
const chinese: Readonly<Record<Kind, readonly string[]>> = {
  serif: ['Noto Serif SC', 'Noto Serif SC Traditional', ...rareChinese],
  sans: ['Noto Sans SC', 'Noto Sans SC Traditional', ...rareChinese],
  mono: ['Noto Sans SC', 'Noto Sans SC Traditional', ...rareChinese],
};
const japanese = 'Noto Serif JP';
const korean = 'Noto Sans KR';

/** For all that the families above lack, the better looking first. */
const others = [
  'Noto Sans Math',
  'Noto Naskh Arabic',
  'Frank Ruhl Libre',
  'Noto Sans Devanagari',
  'Noto Sans Thai',
  'Noto Sans Bengali',
  'Noto Sans Tamil',
  'Noto Sans Kannada',
  'Noto Sans Malayalam',
  'Noto Sans Khmer',
  'Noto Sans Lao',
  'Noto Sans Myanmar',
  'DejaVu Sans',
  'Noto Sans Symbols 2',
  'Noto Emoji',
];

/** Which families a text is set in, and which files must be loaded for it first. */
export class FontPlan {
  readonly files: ReadonlySet<FontFile>;
  /** Families of the font book that the app doesn't ship: the book's own. */
  private readonly _isEmbedded: (family: string) => boolean;
  private readonly _fallbacks = new Map<Kind, readonly string[]>();
  private readonly _eastAsian: Readonly<Record<Kind, readonly string[]>>;
  private readonly _lists = new Map<string, readonly string[]>();

  constructor(
    characters: Iterable<number>,
    uses: Iterable<FontUse>,
    language: string,
    isEmbedded: (family: string) => boolean,
  ) {
    this._isEmbedded = isEmbedded;
    const wanted = [...characters];
    this._eastAsian = eastAsianFamilies(language, wanted);
    // Signs that both have, such as ①, are no reason to load a large file for a text without such letters.
    const hasEastAsian = wanted.some((code) => code >= 0x2e80 && code < 0x10000);
    const files = new Set<FontFile>();
    for (const use of uses) {
      const kind = kindOf(use.names);
      const own = this._shippedOf(use.names);
      const eastAsian = this._eastAsian[kind];
      const rarer = hasEastAsian ? [...eastAsian, ...others] : [...others, ...eastAsian];
      const chain = [...new Set([...own, plain[kind], plain.serif, ...rarer])];
      const candidates = chain.map((family) => fileFor(family, use.bold, use.italic));
      const needed = new Set(this._fallbacks.get(kind));
      for (const character of wanted) {
        const file = candidates.find((candidate) => hasCharacter(candidate, character));
        if (!file) continue;
        files.add(file);
        if (!own.includes(file.family)) needed.add(file.family);
      }
      this._fallbacks.set(
        kind,
        chain.filter((family) => needed.has(family)),
      );
    }
    this.files = files;
  }

  /**
   * The families to set a text in. In East Asian text its own families come first, so that quotes and dashes
   * are as wide as its characters; those families have no Latin letters.
   */
  familiesFor(names: readonly string[], isEastAsian: boolean): readonly string[] {
    const key = `${isEastAsian}|${names.join('|')}`;
    let list = this._lists.get(key);
    if (!list) {
      const kind = kindOf(names);
      const embedded = names.filter(this._isEmbedded);
      const shipped = [...this._shippedOf(names), ...(this._fallbacks.get(kind) ?? []), plain[kind]];
      const first = isEastAsian ? this._eastAsian[kind].filter((family) => shipped.includes(family)) : [];
      list = [...new Set([...embedded, ...first, ...shipped])];
      this._lists.set(key, list);
    }
    return list;
  }

  private _shippedOf(names: readonly string[]): string[] {
    return [...new Set(names.flatMap((name) => standIns.get(name.toLowerCase()) ?? (isShipped(name) ? [name] : [])))];
  }
}

function kindOf(names: readonly string[]): Kind {
  for (const name of names) {
    const family = standIns.get(name.toLowerCase());
    if (family === plain.sans) return 'sans';
    if (family === plain.mono) return 'mono';
    if (family) return 'serif';
  }
  return 'serif';
}

function eastAsianFamilies(language: string, characters: readonly number[]): Readonly<Record<Kind, readonly string[]>> {
  const tag = language.toLowerCase().split(/[-_]/)[0];
  const hasKana = () => characters.some((code) => code >= 0x3041 && code <= 0x30fa);
  const isJapanese = tag === 'ja' || (tag !== 'zh' && hasKana());
  const order = (kind: Kind) =>
    isJapanese ? [japanese, ...chinese[kind], korean] : [...chinese[kind], japanese, korean];
  return { serif: order('serif'), sans: order('sans'), mono: order('mono') };
}
