/*
 * Checks the styles that an element ends up with, from markup and sheets to computed values. The
 * markup is parsed, BookStyles gathers its style elements and links into a cascade, and styles are
 * then computed from the root down to the element "x". Sizes rest on a usual text size of 16
 * pixels. Most expectations name just the properties at stake, so others may change unnoticed.
 */
import { expect, test } from 'vitest';
import { parseMarkup } from '../dom/markup.ts';
import { RDocument, type RElement } from '../dom/node_tree.ts';
import { BookStyles, type SectionStyles } from './book_styles.ts';
import type { ElementStyle } from './element_style.ts';
import { StylePool } from './style_pool.ts';

/** The style of the element with the id "x". */
function styleOfX(markup: string, files: Readonly<Record<string, string>> = {}): ElementStyle {
  const root = parseMarkup(`<html>${markup}</html>`);
  const { cascade } = stylesOf(root, files);
  // Each style needs its parent's, so this climbs to the root first. Above the root stands
  // styleAround, without which the page's own text size would not be scaled away.
  const style = (element: RElement): ElementStyle =>
    cascade.styleOf(element, element.parent ? style(element.parent) : cascade.styleAround(root));
  return style(new RDocument(root).byId('x')!);
}

function stylesOf(root: RElement, files: Readonly<Record<string, string>>): SectionStyles {
  return new BookStyles({
    readText: (path) => files[path],
    // The base is ignored: a reference is itself the key in `files`, and one without a key counts
    // as a missing file.
    find: (_, href) => (href in files ? href : undefined),
  }).of(root, 'chapter.xhtml');
}

/**
 * The default paragraph has a class besides its tag, so that rules of different specificity can
 * compete for it.
 */
const styled = (css: string, body = '<p id="x" class="c"/>') =>
  styleOfX(`<head><style>${css}</style></head><body>${body}</body>`);

// A bad value drops its whole declaration: "1px 2 3px" has a 2 without a unit, so the default
// margin of 16 stays. Each style element is parsed alone, so the one after the 300 brackets still
// applies. In the vertical book the right padding of 5 becomes the top one, while the default
// margins keep their sides.
test.each([
  ['the more specific rule wins', '.c { text-align: right } p { text-align: left }', { textAlign: 'right' }],
  ['then the later one', 'p { text-align: right } p { text-align: left }', { textAlign: 'left' }],
  ['but "important" beats both', 'p { text-align: right !important } .c { text-align: left }', { textAlign: 'right' }],
  [
    'what is not understood drops alone',
    'p { color; text-align: diagonal; text-indent: 1em; margin: 1px 2 3px } p { font: x }',
    { textAlign: undefined, textIndent: 16, marginTop: 16 },
  ],
  [
    'a sheet with a bracket too many ends, whatever was read before it',
    `${'{'.repeat(300)}</style><style>{};;;}a</style><style>p { text-align: right }`,
    { textAlign: 'right' },
  ],
  [
    "a phone's media apply",
    '@media screen and (max-width: 400px) { p { width: 1px } } @media print, (min-width: 500px) { p { width: 2px } }',
    { width: { value: 1, unit: 'px' } },
  ],
  [
    "the page's own margins and text size stay the reader's",
    'html, body { margin: 5em; font-size: 50% } p { margin: 1em }',
    { fontSize: 16, marginTop: 16 },
  ],
  [
    'shorthands',
    'p { font: italic 600 1.5em/2 "A\\20 B", serif; padding: 1px 2px 3px }',
    { italic: true, fontWeight: 600, fontSize: 24, fontFamilies: ['A B', 'serif'], paddingLeft: 2, paddingBottom: 3 },
  ],
  [
    "sides of a vertical book turn, those of HTML don't",
    'html { -epub-writing-mode: vertical-rl } p { padding-right: 5px }',
    { marginTop: 16, marginLeft: 0, paddingTop: 5, paddingRight: 0 },
  ],
  [
    "a word that stands for the parent's value is none itself",
    'p { writing-mode: inherit; padding: 1px 2px }',
    { paddingTop: 1 },
  ],
])('%s', (_, css, expected) => {
  expect(styled(css)).toMatchObject(expected);
});

test("headings keep their proportion to the text, whose size is the reader's", () => {
  // With 14pt in the body a plain paragraph has 18.67 pixels, so all is scaled by 16 / 18.67 and
  // the 28 pixels of "h1" become 24. In the last case the body already has 16: nothing is scaled,
  // whatever "p" says.
  const cases: [string, number][] = [
    ['html { font-size: 62.5% } body { font-size: 1.6rem } h1 { font-size: 2.4rem }', 24],
    ['html { font-size: 62.5% } p { font-size: 1.6em } h1 { font-size: 2.4em }', 24],
    ['body { font-size: 14pt } h1 { font-size: 21pt }', 24],
    ['body { font-size: 10pt } p { font-size: 12pt } h1 { font-size: 18pt }', 24],
    ['body { font-size: 0.8em } h1 { font-size: 1.5em }', 24],
    ['p { font-size: 0.8em } h1 { font-size: 1.5em }', 24],
  ];
  for (const [css, fontSize] of cases) expect(styled(css, '<h1 id="x"/>'), css).toMatchObject({ fontSize });
  const rem = 'html { font-size: 62.5% } body { font-size: 1.6rem } p { margin-top: 2rem; width: 16rem }';
  // The book's rem is 10 pixels here, so 2rem make 20. The width of 160 pixels is given in rems of
  // 16, hence 10.
  expect(styled(rem)).toMatchObject({ marginTop: 20, width: { value: 10, unit: 'rem' } });
});

test('a style attribute beats every rule but an "important" one', () => {
  const css = 'p { text-align: right !important; text-indent: 1px }';
  const body = '<p id="x" style="text-align: left; text-indent: 2px"/>';
  // The attribute comes after the normal rules but before the important ones: its indent of 2
  // wins, its alignment loses.
  expect(styled(css, body)).toMatchObject({ textAlign: 'right', textIndent: 2 });
});

test('what children take over', () => {
  const css = `div { font-size: 20px; text-indent: 2em; text-decoration: underline; width: 9px }
    p { font-size: inherit }`;
  // The indent is computed where it is set, 2 × 20, and passed on as 40. The width is not
  // inherited, and the parent's underline joins the child's own line.
  expect(styled(css, '<div><p id="x" style="text-decoration: line-through"/></div>')).toMatchObject({
    fontSize: 20,
    textIndent: 40,
    width: undefined,
    decoration: { underline: true, overline: false, lineThrough: true },
  });
  // The link takes over the reduced size as it is; reducing it again would give 9.
  expect(styled('', '<sup><a id="x">1</a></sup>')).toMatchObject({ script: 'super', fontSize: 12 });
  const reset = 'h1 { font: inherit; text-align: right; margin: unset } i { text-align: unset }';
  expect(styled(reset, '<h1><i id="x"/></h1>')).toMatchObject({ fontSize: 16, fontWeight: 400, textAlign: 'right' });
  // On "sup" a baseline does not end the raising, and the book's own size replaces the usual 12:
  // half of 16.
  expect(styled('sup { font-size: 0.5em; vertical-align: baseline }', '<sup id="x"/>')).toMatchObject({
    script: 'super',
    fontSize: 8,
  });
});

test('letters raised by a length are raised letters', () => {
  // A raised or lowered text without a size of its own gets 12; one with 50% gets 8, not a share
  // of 12. An offset counts only with a relative position and not on a block, and a single pixel
  // is too little to count.
  const cases: [string, ElementStyle['script'], number][] = [
    ['vertical-align: 33%; font-size: 50%', 'super', 8],
    ['vertical-align: -0.4ex', 'sub', 12],
    ['vertical-align: 3pt', 'super', 12],
    ['position: relative; top: -0.33em', 'super', 12],
    ['position: relative; bottom: 5px', 'super', 12],
    ['top: -0.33em', 'none', 16],
    ['position: absolute; top: -0.33em', 'none', 16],
    ['position: relative; top: -0.33em; display: block', 'none', 16],
    ['position: relative; top: 0.2em; font-size: 3em', 'none', 48],
    ['vertical-align: 33%; vertical-align: baseline', 'none', 16],
    ['vertical-align: 1px', 'none', 16],
  ];
  for (const [style, script, fontSize] of cases) {
    expect(styled(`i { ${style} }`, '<p><i id="x"/></p>'), style).toMatchObject({ script, fontSize });
  }
  // The paragraph's own alignment raises nothing, and "b" inherits the raised state of "i" without
  // shrinking a second time.
  expect(styled('p { vertical-align: 1em } i { vertical-align: 33% }', '<p><i><b id="x"/></i></p>')).toMatchObject({
    script: 'super',
    fontSize: 12,
  });
});

test('letters lowered for small capitals, which are not drawn, stay as written', () => {
  const transformOf = (css: string) => new StylePool().text(styled(css), false).transform;
  expect(transformOf('p { font-variant: small-caps; text-transform: lowercase }')).toBe('none');
  expect(transformOf('p { text-transform: lowercase }')).toBe('lowercase');
});

test('linked sheets apply with what they import, each once, and name the fonts that the book holds', () => {
  // "a.css" imports itself, which ends because a path is marked as seen before its imports are
  // followed. The rules of "b.css" come before its own, so the alignment is left, while the indent
  // that only "b.css" sets remains.
  const files = {
    'a.css': '@import "b.css"; @import url(a.css); p { text-align: left }',
    'b.css': `p { text-align: right; text-indent: 1px }
      @font-face { font-family: "F"; src: url(f.woff), url(f.otf); font-weight: bold }
      @font-face { font-family: "G"; src: url(missing.otf) }`,
    'other.css': 'p { text-align: center }',
    'f.woff': '',
    'f.otf': '',
  };
  const markup = `<head><link rel="stylesheet" href="a.css"/>
    <link rel="alternate stylesheet" href="other.css"/></head>`;
  expect(styleOfX(`${markup}<p id="x"/>`, files)).toMatchObject({ textAlign: 'left', textIndent: 1 });
  // The plain "f.otf" is taken although the packed file is listed first, and "G" is left out
  // because none of its sources exists.
  expect(stylesOf(parseMarkup(`<html>${markup}</html>`), files).fontFaces).toEqual([
    { family: 'F', path: 'f.otf', weight: 700, italic: false },
  ]);
});
