// Writes the built-in dictionary to assets/dict and the local service's packs: npm ci, then npm run build.
// Words and sentences written by hand (words/, examples.txt) win over everything computed: add to them.
import { createHash } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { gzipSync } from 'node:zlib';
import { checkRows } from './check_rows.mjs';
import { dictionaryFile } from './database.mjs';
import { englishRows } from './english.mjs';
import { licenseText, packLicenses } from './licenses.mjs';
import { packRows } from './packs.mjs';

const sha256 = (bytes) => createHash('sha256').update(bytes).digest('hex');
const headwordsOf = (rows) => rows.filter(([, , translation]) => translation).length;
const folder = (path) => {
  const url = new URL(`../../${path}/`, import.meta.url);
  mkdirSync(url, { recursive: true });
  return url;
};

const assets = folder('assets/dict');
const rows = checkRows('en', englishRows());
const english = dictionaryFile({ lang: 'en', license: 'CC BY-SA 4.0' }, rows);
writeFileSync(new URL('ecdict-lite.sqlite', assets), english);
// The app compares it with what is on the device, without reading the whole file first.
writeFileSync(
  new URL('ecdict-lite.json', assets),
  `${JSON.stringify({ sha256: sha256(english), length: english.length })}\n`,
);
writeFileSync(new URL('LICENSE.txt', assets), licenseText);
const headwords = headwordsOf(rows);
console.log(`en: ${headwords} headwords, ${rows.length - headwords} forms, ${(english.length / 1e6).toFixed(1)} MB`);

const packs = folder('service/content/dict_packs');
const manifest = ['es', 'fr', 'de'].map((lang) => {
  const entries = checkRows(lang, packRows(lang));
  const file = gzipSync(dictionaryFile({ lang, ...packLicenses[lang] }, entries), { level: 9 });
  writeFileSync(new URL(`${lang}.sqlite.gz`, packs), file);
  console.log(`${lang}: ${entries.length} rows, ${(file.length / 1e6).toFixed(1)} MB packed`);
  return { lang, version: '8', entries: headwordsOf(entries), size: file.length, sha256: sha256(file) };
});
writeFileSync(new URL('packs.json', packs), `${JSON.stringify(manifest, null, 2)}\n`);
