import { expect, test } from 'vitest';
import { appFonts } from './app_fonts.ts';
import { Paragraph } from './paragraph.ts';
import type { ParagraphPiece, ParagraphStyle, TextStyle } from './paragraph_builder.ts';
import { Picture, rasterise } from './picture.ts';
import { setUpSkia } from './testing/skia_in_tests.ts';

setUpSkia();

/** Sets a text with the fonts that it needs. */
async function set(pieces: readonly (string | ParagraphPiece)[], width: number, style: Partial<ParagraphStyle> = {}) {
  const all = pieces.map((piece) => (typeof piece === 'string' ? piece : 'text' in piece ? piece.text : '')).join('');
  const plan = appFonts().planLabel(all);
  await appFonts().load(plan.files);
  const families = plan.familiesFor(['serif'], /\p{Script=Han}/u.test(all));
  const text: TextStyle = { families, size: 18, color: 0xff000000 };
  return new Paragraph(
    appFonts(),
    { align: 'start', direction: 'ltr', lineHeight: 27, text, ...style },
    pieces.map((piece) => (typeof piece === 'string' ? { text: piece, style: text } : piece)),
    width,
  );
}

const prose =
  'It was the best of times, it was the worst of times, it was the age of wisdom, it was the age of foolishness';

test('lines tile the paragraph and cover its text', async () => {
  const paragraph = await set([prose, '\n', 'End'], 200);
  let top = 0;
  let start = 0;
  for (const line of paragraph.lines) {
    expect(line.baseline - line.ascent).toBeCloseTo(top);
    expect(line.height).toBe(27);
    expect(line.start).toBe(start);
    top += line.ascent + line.descent;
    start = line.end;
  }
  expect(start).toBe(paragraph.length);
  expect(top).toBeCloseTo(paragraph.height);
  expect(paragraph.lineAt(paragraph.length - 3)).toBe(paragraph.lines.length - 1);
  paragraph.dispose();
});

test('only lines with a high picture grow, and it stands within its line', async () => {
  const picture = { width: 40, height: 70, kind: 'picture' } as const;
  const paragraph = await set([prose, picture, prose], 300, { linesGrow: true });
  const heights = paragraph.lines.map((line) => line.height);
  expect(heights.filter((height) => height !== 27)).toHaveLength(1);
  const line = paragraph.lines[paragraph.lineAt(prose.length)]!;
  const [box] = paragraph.placeholderBoxes();
  expect(box!.top).toBeGreaterThanOrEqual(line.baseline - line.ascent - 0.5);
  expect(box!.bottom).toBeLessThanOrEqual(line.baseline + line.descent + 0.5);
  paragraph.dispose();
});

test('a soft hyphen shows where its line ends and nowhere else', async () => {
  const word = 'Donau\u00addampf\u00adschiff\u00adfahrts\u00adgesell\u00adschaft';
  const text = `Die ${word} und die ${word}`;
  const paragraph = await set([text], 120);
  const plain = await set([text.replaceAll('\u00ad', '')], 1000);
  const shown = paragraph.lines.filter((line) => text[line.end - 1] === '\u00ad').length;
  expect(shown).toBeGreaterThan(1);
  const total = paragraph.lines.reduce((sum, line) => sum + line.width, 0);
  const hyphen = (await set(['\u2010'], 100)) as Paragraph;
  // Spaces at line ends have no width: what is left over are the hyphens.
  const spaces = paragraph.lines.filter((line) => text[line.end - 1] === ' ').length;
  const space = (await set(['a b'], 100)) as Paragraph;
  const letters = (await set(['ab'], 100)) as Paragraph;
  const expected = plain.longestLine + shown * hyphen.longestLine - spaces * (space.longestLine - letters.longestLine);
  expect(Math.abs(total - expected)).toBeLessThan(2);
  expect(Math.max(...paragraph.lines.map((line) => line.width))).toBeLessThanOrEqual(120);
  for (const each of [paragraph, plain, hyphen, space, letters]) each.dispose();
});

test('Chinese lines start with no closing mark, and doubled marks close up', async () => {
  const text =
    '他说：「今天天气很好，我们去公园散步吧！」然后大家都同意了（除了小明）。他一个人留在家里看书……真的很奇怪——为什么呢？'.repeat(
      4,
    );
  const paragraph = await set([text], 200);
  expect(paragraph.missingCharacters()).toBe('');
  for (const line of paragraph.lines.slice(1)) expect('，。！？）」：…—').not.toContain(text[line.start]);
  const marks = '书。」）书';
  const open = await set([marks], 500);
  const style = { families: ['Noto Serif SC'], size: 18, color: 0xff000000, isEastAsian: true };
  const closed = await set([{ text: marks, style }], 500);
  expect(open.longestLine).toBeCloseTo(90);
  expect(closed.longestLine).toBeCloseTo(72);
  for (const each of [paragraph, open, closed]) each.dispose();
});

test.each(['中文里常常有 Hello world 这样的词，很好看。', 'カタカナとひらがなが混ざったテキスト、きれいに揃う。'])(
  'justified lines are full and keep the blanks between words: %s',
  async (sentence) => {
    const text = sentence.repeat(4);
    const plain = await set([text], 200);
    const style = {
      families: appFonts().planLabel(text).familiesFor(['serif'], true),
      size: 18,
      color: 0,
      isEastAsian: true,
    };
    const loose = await set([{ text, style }], 200, { text: style });
    const full = await set([{ text, style }], 200, { text: style, align: 'justify' });
    expect(full.lines.map((line) => line.start)).toEqual(loose.lines.map((line) => line.start));
    for (const line of full.lines.slice(0, -1)) expect(Math.abs(line.width - 200)).toBeLessThan(0.1);
    const blank = text.indexOf('o w') + 1;
    const width = (paragraph: Paragraph) => paragraph.boxesFor(blank, blank + 1).map((box) => box.right - box.left)[0]!;
    expect(width(full)).toBeGreaterThanOrEqual(width(loose));
    for (const each of [plain, loose, full]) each.dispose();
  },
);

test('boxes of a range take whole letters', async () => {
  const text = 'a👍🏽b';
  const paragraph = await set([text], 500);
  expect(paragraph.boxesFor(2, 3)).toEqual(paragraph.boxesFor(1, 5));
  expect(paragraph.boxesFor(2, 3)).toHaveLength(1);
  paragraph.dispose();
});

test('raised letters are drawn higher; lines and widths stay', async () => {
  const style = { families: ['Noto Serif'], size: 13, color: 0xff000000 };
  const tops = await Promise.all(
    [0, 6].map(async (raise) => {
      const paragraph = await set(['     ', { text: '2', style: { ...style, raise } }], 100);
      const image = rasterise(100, 27, (canvas) => canvas.drawParagraph(paragraph, 0, 0));
      const first = image.readPixels().findIndex((value, i) => i % 4 === 3 && value > 100);
      const result = { top: Math.floor(first / 400), width: paragraph.longestLine, lines: paragraph.lines };
      paragraph.dispose();
      image.dispose();
      return result;
    }),
  );
  expect(tops[0]!.top - tops[1]!.top).toBe(6);
  expect(tops[0]!.lines).toEqual(tops[1]!.lines);
  expect(tops[0]!.width).toBe(tops[1]!.width);
});

test('a picture outlives the paragraph drawn on it', async () => {
  const paragraph = await set(['■'], 100);
  const picture = Picture.record({ width: 100, height: 27 }, (canvas) => canvas.drawParagraph(paragraph, 0, 0));
  paragraph.dispose();
  const image = rasterise(200, 54, (canvas) => {
    canvas.scale(2);
    canvas.drawPicture(picture);
  });
  expect(image.readPixels().some((value) => value === 255)).toBe(true);
  picture.dispose();
  image.dispose();
});
