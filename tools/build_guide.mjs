// Makes the user guide that the app brings, from assets/user_guide: node tools/build_guide.mjs
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { chromium } from '@playwright/test';
import { strToU8, zipSync } from 'fflate';
import { chromiumArgs, ensureChromium } from './chromium.mjs';

const sources = 'assets/user_guide';
const books = 'assets/books';
const title = 'Vuna 使用指南 · User Guide';
const read = (name) => readFileSync(`${sources}/${name}`, 'utf8').trim();

const languages = [
  { code: 'zh', name: '中文' },
  { code: 'en', name: 'English' },
].map(({ code, name }) => {
  const files = readdirSync(`${sources}/${code}`).sort();
  return { name, chapters: files.map((file) => readChapter(code, file)) };
});

function readChapter(lang, file) {
  const body = read(`${lang}/${file}`);
  return { lang, body, file: `${lang}${file}`, title: /<h1>(.*?)<\/h1>/.exec(body)[1] };
}

function page(lang, heading, body) {
  return `<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE html>
<html xmlns="http://www.w3.org/1999/xhtml" xmlns:epub="http://www.idpf.org/2007/ops" lang="${lang}" xml:lang="${lang}">
<head><meta charset="utf-8"/><title>${heading}</title><link rel="stylesheet" href="style.css"/></head>
<body>
${body}
</body>
</html>`;
}

const chapters = [
  { lang: 'zh', file: 'title.xhtml', title, body: read('title.xhtml') },
  ...languages.flatMap((language) => language.chapters),
];

const contents = languages.map(({ name, chapters: own }) => {
  const entries = own.map((chapter) => `      <li><a href="${chapter.file}">${chapter.title}</a></li>`).join('\n');
  return `    <li><a href="${own[0].file}">${name}</a><ol>\n${entries}\n    </ol></li>`;
});

const packageDocument = `<?xml version="1.0" encoding="utf-8"?>
<package version="3.0" unique-identifier="id" xmlns="http://www.idpf.org/2007/opf">
  <metadata xmlns:dc="http://purl.org/dc/elements/1.1/">
    <dc:identifier id="id">vuna-user-guide</dc:identifier>
    <dc:title>${title}</dc:title>
    <dc:creator>Vuna</dc:creator>
    <dc:language>zh</dc:language>
    <dc:language>en</dc:language>
    <meta property="dcterms:modified">2026-01-01T00:00:00Z</meta>
  </metadata>
  <manifest>
    <item id="nav" href="nav.xhtml" media-type="application/xhtml+xml" properties="nav"/>
    <item id="style" href="style.css" media-type="text/css"/>
    <item id="turning" href="turning.png" media-type="image/png"/>
${chapters.map(({ file }, i) => `    <item id="c${i}" href="${file}" media-type="application/xhtml+xml"/>`).join('\n')}
  </manifest>
  <spine>
${chapters.map((_, i) => `    <itemref idref="c${i}"/>`).join('\n')}
  </spine>
</package>`;

const container = `<?xml version="1.0" encoding="utf-8"?>
<container version="1.0" xmlns="urn:oasis:names:tc:opendocument:xmlns:container">
  <rootfiles><rootfile full-path="OEBPS/content.opf" media-type="application/oebps-package+xml"/></rootfiles>
</container>`;

/** Drawings become pictures with the app's own letters, so that every machine makes the same ones. */
async function draw(names) {
  const browser = await chromium.launch({ executablePath: ensureChromium(), args: chromiumArgs });
  const view = await browser.newPage();
  const face = (file, range) => {
    const data = readFileSync(`assets/fonts/${file}`, 'base64');
    return `@font-face { font-family: Guide; src: url(data:font/woff2;base64,${data}); ${range} }`;
  };
  const fonts = [
    face('source_serif_4_400.woff2', 'font-weight: 400; unicode-range: U+0000-024F'),
    face('source_serif_4_700.woff2', 'font-weight: 700; unicode-range: U+0000-024F'),
    face('noto_serif_sc_400.woff2', 'font-weight: 400; unicode-range: U+4E00-9FFF'),
  ].join('\n');
  const pictures = [];
  for (const name of names) {
    const drawing = read(`pictures/${name}.svg`);
    await view.setContent(`<style>${fonts} body { margin: 0 } svg { display: block }</style>${drawing}`);
    await view.evaluate(() => document.fonts.ready);
    pictures.push(await view.locator('svg').screenshot({ omitBackground: true }));
  }
  await browser.close();
  return pictures;
}

const [cover, turning] = await draw(['cover', 'turning']);
const texts = {
  'META-INF/container.xml': container,
  'OEBPS/content.opf': packageDocument,
  'OEBPS/nav.xhtml': page('zh', title, `<nav epub:type="toc"><ol>\n${contents.join('\n')}\n</ol></nav>`),
  'OEBPS/style.css': read('style.css'),
  ...Object.fromEntries(chapters.map(({ file, lang, title: name, body }) => [`OEBPS/${file}`, page(lang, name, body)])),
};
// The same sources give the same bytes: the app replaces the guide on a device only when it has changed.
const epub = zipSync(
  {
    mimetype: [strToU8('application/epub+zip'), { level: 0 }],
    ...Object.fromEntries(Object.entries(texts).map(([name, text]) => [name, strToU8(text)])),
    'OEBPS/turning.png': new Uint8Array(turning),
  },
  { level: 9, mtime: new Date(2026, 0, 1) },
);
mkdirSync(books, { recursive: true });
writeFileSync(`${books}/user-guide.epub`, epub);
writeFileSync(`${books}/user-guide-cover.png`, cover);
