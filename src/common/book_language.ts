const codes: Readonly<Record<string, string>> = {
  en: 'en',
  eng: 'en',
  es: 'es',
  spa: 'es',
  fr: 'fr',
  fra: 'fr',
  fre: 'fr',
  de: 'de',
  deu: 'de',
  ger: 'de',
  zh: 'zh',
  zho: 'zh',
  chi: 'zh',
  cmn: 'zh',
  ja: 'ja',
  jpn: 'ja',
};

/** What tags say of books without a known language, with several, or without words. */
const placeholders = new Set(['und', 'mul', 'zxx']);

const names: Readonly<Record<string, { readonly chinese: string; readonly english: string }>> = {
  en: { chinese: '英语', english: 'English' },
  es: { chinese: '西班牙语', english: 'Spanish' },
  fr: { chinese: '法语', english: 'French' },
  de: { chinese: '德语', english: 'German' },
  zh: { chinese: '中文', english: 'Chinese' },
  ja: { chinese: '日语', english: 'Japanese' },
};

/** The languages that have a name in the interface, in the order in which lists offer them. */
export const namedBookLanguages: readonly string[] = Object.keys(names);

/** The languages whose dictionaries are downloaded; the English one is part of the app. */
export const dictPackLanguages: readonly string[] = ['es', 'fr', 'de'];

const stopWords = Object.entries({
  en:
    'the and of to that was for with his this from have had not but what were their been which would could there ' +
    'about into than then them she her you are has',
  es:
    'el los las una del que por con como pero sus esta está hay muy también tambien cuando porque más mas para sin ' +
    'sobre entre hasta donde todo todos ella ellos',
  fr:
    'les des une dans est pas pour sur qui avec sont cette mais nous vous elle aux ces ne plus par ses leur leurs ' +
    'où ou été ete comme tout tous aussi bien',
  de:
    'der die das und ein eine den dem von ist nicht mit auf für fuer sich des war nach auch dass daß oder ich wir ' +
    'zum zur einer einem einen wurde sind hat als noch',
}).map(([language, words]) => ({ language, words: new Set(words.split(' ')) }));

/** The short code of a language tag; undefined for what names no language. */
export function normalizeBookLanguage(tag: string | undefined): string | undefined {
  if (tag !== undefined && Object.hasOwn(codes, tag)) return codes[tag];
  const primary = (tag ?? '').trim().toLowerCase().replaceAll('_', '-').split('-', 1)[0]!;
  if (Object.hasOwn(codes, primary)) return codes[primary];
  return /^[a-z]{2,3}$/.test(primary) && !placeholders.has(primary) ? primary : undefined;
}

/** A guess from a sample of the text. Japanese and Korean count as "zh"; what can't be told is "en". */
export function detectBookLanguage(sample: string): string {
  if (mostlyEastAsian(sample)) return 'zh';
  const counts = stopWords.map(() => 0);
  for (const [word] of sample.matchAll(/\p{L}+/gu)) {
    const lower = word.toLowerCase();
    stopWords.forEach(({ words }, i) => {
      if (words.has(lower)) counts[i]!++;
    });
  }
  const most = Math.max(...counts);
  const leaders = stopWords.filter((_, i) => counts[i] === most);
  return most > 0 && leaders.length === 1 ? leaders[0]!.language : 'en';
}

export function bookLanguageName(tag: string, { english = false } = {}): string {
  const code = normalizeBookLanguage(tag) ?? tag.trim().toLowerCase();
  const name = Object.hasOwn(names, code) ? names[code] : undefined;
  if (!name) return code;
  return english ? name.english : name.chinese;
}

/** Whether a dictionary for the language can be downloaded. */
export function isDictPackLanguage(tag: string): boolean {
  return dictPackLanguages.includes(normalizeBookLanguage(tag) ?? tag);
}

function mostlyEastAsian(sample: string): boolean {
  let all = 0;
  let eastAsian = 0;
  for (const character of sample) {
    const point = character.codePointAt(0)!;
    if (point < 33 || point === 0xa0) continue;
    all++;
    if (
      (point >= 0x3400 && point <= 0x9fff) ||
      (point >= 0xf900 && point <= 0xfaff) ||
      (point >= 0x3040 && point <= 0x30ff) ||
      (point >= 0xac00 && point <= 0xd7af)
    ) {
      eastAsian++;
    }
  }
  return all > 0 && eastAsian / all > 0.3;
}
