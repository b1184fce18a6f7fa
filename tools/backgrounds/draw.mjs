// Draws the pictures that lie under the pages: node tools/backgrounds/draw.mjs
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { chromium } from '@playwright/test';
import { chromiumArgs, ensureChromium } from '../chromium.mjs';

const folder = 'assets/reader/backgrounds';
const source = readFileSync(new URL('paintings.js', import.meta.url), 'utf8');

mkdirSync(folder, { recursive: true });
const browser = await chromium.launch({ executablePath: ensureChromium(), args: chromiumArgs });
const page = await browser.newPage();
for (const theme of ['white', 'sepia', 'green', 'night']) {
  for (const background of ['paper', 'soft', 'landscape', 'moon']) {
    const file = await page.evaluate(
      async ([code, ...names]) => {
        const { paint } = await import(`data:text/javascript,${encodeURIComponent(code)}`);
        return paint(...names).toDataURL('image/webp', 0.9);
      },
      [source, theme, background],
    );
    writeFileSync(`${folder}/${theme}_${background}.webp`, Buffer.from(file.split(',')[1], 'base64'));
  }
}
await browser.close();
