interface SampleBook {
  readonly id: string;
  readonly title: string;
  readonly author: string;
  readonly lang: string;
}

/** A few books of the sample catalogue, in the form in which the service lists them. */
export const sampleBooks: Readonly<Record<string, SampleBook>> = Object.fromEntries(
  [
    ['101', 'Alice’s Adventures in Wonderland', '爱丽丝梦游仙境', 'Lewis Carroll', 'en', 2, 'B1', 26_500],
    ['102', 'The Happy Prince', '快乐王子', 'Oscar Wilde', 'en', 1, 'A2', 3_500],
    ['103', 'Pride and Prejudice', '傲慢与偏见', 'Jane Austen', 'en', 4, 'C1', 122_000],
    ['104', 'The Time Machine', '时间机器', 'H. G. Wells', 'en', 3, 'B2', 32_500],
    ['105', 'Le Tour du monde en quatre-vingts jours', '八十天环游地球', 'Jules Verne', 'fr', 3, 'B2', 67_000],
    ['106', 'Platero y yo', '小银和我', 'Juan Ramón Jiménez', 'es', 3, 'B2', 31_000],
  ].map(([id, title, titleZh, author, lang, level, cefr, words]) => [
    id,
    { id, title, title_zh: titleZh, author, lang, level, cefr, word_count: words, cover_url: '', status: 'active' },
  ]),
);
