import { normalizeBookLanguage } from './book_language.ts';

const eastAsian = new Set(['zh', 'ja', 'ko']);
const cyrillic = new Set(['ru', 'uk', 'be', 'bg', 'mk', 'sr', 'kk', 'ky', 'mn']);
const nonLatin = new Set([
  ...eastAsian,
  ...cyrillic,
  ...'ar fa ur he yi el hi bn ta te th lo km my ka hy am bo ne si'.split(' '),
]);

const functionWords = Object.entries({
  en:
    'the and of to that was for with this from have had not but what were their been which would could there about ' +
    'into than then them she her you are has is these your',
  es:
    'el los las una del que por con como pero sus esta está hay muy también cuando porque más para sin sobre entre ' +
    'hasta donde todos ella ellos',
  fr:
    'le les des une dans est pas pour sur qui avec sont cette mais nous vous elle aux ces ne plus par ses leur leurs ' +
    'où été comme tous aussi',
  de:
    'der die das und ein eine den dem von ist nicht mit auf für sich des war nach auch dass oder ich wir zum zur ' +
    'einer einem einen sind hat',
  pt:
    'os as uma do dos das que com mas seu sua está são não também quando porque para sem entre até onde eles elas ' +
    'você nós isso',
  it:
    'il gli una del della delle degli che con ma sono non per questo questa anche quando perché senza tra dove tutti ' +
    'loro noi voi sul alla',
}).map(([language, words]) => ({ language, words: words.split(' ') }));

/** In a French book these alone make no Italian: "Il prit ma main." */
const alsoFrench = new Set(['il', 'ma', 'non', 'alla']);

// A long selection costs no more than this much of it.
const sampleLength = 4096;

export interface SelectionLanguageHints {
  /** The text around the selection. */
  readonly context?: string | undefined;
  /** What the element that holds the text says of its language. */
  readonly localLanguage?: string | undefined;
}

/**
 * The language of a passage, by what its letters and small words say, then by what the nearest element, the section
 * and the book claim.
 */
export function resolveSelectionLanguage(
  bookLanguage: string | undefined,
  sectionLanguage: string | undefined,
  text: string,
  { context = '', localLanguage }: SelectionLanguageHints = {},
): string {
  const candidates = [localLanguage, sectionLanguage, bookLanguage].map(normalizeBookLanguage);
  const firstOf = (languages: ReadonlySet<string>) =>
    candidates.find((code) => code !== undefined && languages.has(code));

  const sample = text.slice(0, sampleLength).normalize('NFC');
  const contextSample = context.slice(0, sampleLength).normalize('NFC');
  const scripts = countScripts(sample);
  if (scripts.eastAsianDominates) {
    if (scripts.kana > 0) return 'ja';
    if (candidates[0] !== undefined && eastAsian.has(candidates[0])) return candidates[0];
    const around = countScripts(contextSample);
    if (around.eastAsianDominates && around.kana > 0) return 'ja';
    if (around.hangulDominates) return 'ko';
    return firstOf(eastAsian) ?? 'zh';
  }
  if (scripts.hangulDominates) return 'ko';
  if (scripts.cyrillicDominates) return firstOf(cyrillic) ?? 'ru';
  if (scripts.latin === 0 || scripts.latin < scripts.total - scripts.latin) {
    return candidates.find((code) => code !== undefined) ?? 'en';
  }
  const isLatin = (code: string | undefined) => code !== undefined && !nonLatin.has(code);
  const claimed = candidates.find(isLatin);
  return (
    confidentLatinLanguage(sample, claimed) ??
    (isLatin(candidates[0]) ? candidates[0] : undefined) ??
    confidentLatinLanguage(contextSample, claimed) ??
    claimed ??
    'en'
  );
}

/** A vote of frequent small words; undefined unless one language leads clearly. */
function confidentLatinLanguage(text: string, claimed: string | undefined): string | undefined {
  const present = new Set(Array.from(text.toLowerCase().matchAll(/\p{L}+/gu), ([word]) => word));
  let best: string[] = [];
  let second = 0;
  let winner: string | undefined;
  for (const { language, words } of functionWords) {
    const found = words.filter((word) => present.has(word));
    if (found.length > best.length) {
      second = best.length;
      best = found;
      winner = language;
    } else {
      second = Math.max(second, found.length);
    }
  }
  if (claimed === 'fr' && best.every((word) => alsoFrench.has(word))) return undefined;
  return best.length >= 2 && best.length >= second + 2 ? winner : undefined;
}

function countScripts(text: string) {
  let latin = 0;
  let han = 0;
  let kana = 0;
  let hangul = 0;
  let cyrillicLetters = 0;
  let other = 0;
  for (const character of text) {
    const point = character.codePointAt(0)!;
    const within = (low: number, high: number) => point >= low && point <= high;
    if (
      within(0x41, 0x5a) ||
      within(0x61, 0x7a) ||
      within(0x1e00, 0x1eff) ||
      (within(0xc0, 0x24f) && point !== 0xd7 && point !== 0xf7)
    ) {
      latin++;
    } else if (within(0x3400, 0x9fff) || within(0xf900, 0xfaff) || within(0x20000, 0x323af)) {
      han++;
    } else if (within(0x3041, 0x3096) || within(0x30a1, 0x30fa) || within(0xff66, 0xff9d)) {
      kana++;
    } else if (within(0xac00, 0xd7af) || within(0x1100, 0x11ff) || within(0x3130, 0x318f)) {
      hangul++;
    } else if (within(0x400, 0x52f)) {
      cyrillicLetters++;
    } else if (/\p{L}/u.test(character)) {
      other++;
    }
  }
  const total = latin + han + kana + hangul + cyrillicLetters + other;
  return {
    latin,
    kana,
    total,
    eastAsianDominates: han + kana >= 1 && (han + kana) / total >= 0.3,
    hangulDominates: hangul >= 1 && 2 * hangul >= total,
    cyrillicDominates: cyrillicLetters >= 1 && 2 * cyrillicLetters >= total,
  };
}
