// Draws the icons that phones want as pictures from assets/public/icon.svg: node tools/draw_icons.mjs
import { readFileSync } from 'node:fs';
import { chromium } from '@playwright/test';
import { chromiumArgs, ensureChromium } from './chromium.mjs';

const folder = 'assets/public';
const drawing = readFileSync(`${folder}/icon.svg`, 'utf8');
// Systems that cut the icon to their own shape want it without corners, and the mark well inside.
const uncut = drawing
  .replace(/ rx="\d+"/, '')
  .replace('<g id="mark">', '<g id="mark" transform="translate(256 262) scale(.86) translate(-256 -262)">');

const browser = await chromium.launch({ executablePath: ensureChromium(), args: chromiumArgs });
const page = await browser.newPage();
for (const [name, size, svg] of [
  ['icon-192.png', 192, drawing],
  ['icon-512.png', 512, drawing],
  ['icon-uncut-512.png', 512, uncut],
  ['apple-touch-icon.png', 180, uncut],
]) {
  await page.setViewportSize({ width: size, height: size });
  await page.setContent(`<style>body { margin: 0 } svg { display: block }</style>${svg}`);
  await page.screenshot({ path: `${folder}/${name}`, omitBackground: true });
}
await browser.close();
