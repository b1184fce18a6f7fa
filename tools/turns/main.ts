import { mkdirSync, writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { type Page, chromium } from '@playwright/test';
import { build, preview } from 'vite';
import type { PageMode } from '../../src/engine/settings/reader_options.ts';
import { chromiumArgs, ensureChromium } from '../chromium.mjs';
import type { SceneOptions } from './scene.ts';

/** Draws page turns as strips of pictures into the folder given, and measures their frames and memory. */

const phone = { width: 390, height: 844, dpr: 3 };
const tablet = { width: 1000, height: 700, dpr: 2, spread: true };
const slowdown = 4;

const scenes: readonly (readonly [string, PageMode, SceneOptions])[] = [
  ...(['simulation', 'cover', 'slide'] as const).flatMap((mode) =>
    (['white', 'night'] as const).map((theme) => [`${mode}_${theme}`, mode, { ...phone, theme }] as const),
  ),
  ['simulation_right_to_left', 'simulation', { ...phone, rtl: true }],
  ['simulation_green_moon', 'simulation', { ...phone, theme: 'green', background: 'moon' }],
  ['spread_white', 'simulation', tablet],
  ['spread_night', 'simulation', { ...tablet, theme: 'night' }],
  ['spread_right_to_left', 'simulation', { ...tablet, rtl: true }],
];

const pictures = resolve(process.argv[2] ?? 'node_modules/.cache/vuna/turns');
const out = resolve('node_modules/.cache/vuna/turns-page');
mkdirSync(pictures, { recursive: true });
const shared = { configFile: false, logLevel: 'error' } as const;
await build({
  ...shared,
  root: 'tools/turns',
  base: './',
  publicDir: false,
  build: { outDir: out, emptyOutDir: true, target: 'es2023' },
});
const server = await preview({ ...shared, build: { outDir: out }, preview: { host: 'localhost', port: 4191 } });
const browser = await chromium.launch({ executablePath: ensureChromium(), args: chromiumArgs });
try {
  const page = await browser.newPage({ viewport: { width: 390, height: 844 } });
  page.on('pageerror', (error) => console.error(error));
  await page.goto(server.resolvedUrls!.local[0]!);
  for (const [name, mode, options] of scenes) await draw(page, name, mode, options);
  console.log(`The strips are in ${pictures}.`);
  await measure(page);
} finally {
  await browser.close();
  await server.close();
}
process.exit(0);

async function setUp(page: Page, scene: SceneOptions): Promise<void> {
  const isGpu = await page.evaluate(async (options) => (await window.scene).setUp(options), scene);
  if (!isGpu) throw new Error('This browser has no WebGL.');
}

async function draw(page: Page, name: string, mode: PageMode, options: SceneOptions): Promise<void> {
  await setUp(page, options);
  for (const direction of ['next', 'prev'] as const) {
    const [tap, drag] = await page.evaluate(
      async ([m, d]) => {
        const scene = await window.scene;
        return [scene.tapStrip(m, d), scene.dragStrip(m, d)] as const;
      },
      [mode, direction] as const,
    );
    writeFileSync(`${pictures}/${name}_${direction}.png`, Buffer.from(tap.split(',')[1]!, 'base64'));
    writeFileSync(`${pictures}/${name}_${direction}_drag.png`, Buffer.from(drag.split(',')[1]!, 'base64'));
  }
}

async function measure(page: Page): Promise<void> {
  await setUp(page, phone);
  console.log(`Script time of a frame, times ${slowdown} for a phone:`);
  for (const mode of ['simulation', 'cover', 'slide'] as const) {
    const times = await page.evaluate(async (m) => (await window.scene).frameTimes(m, 10), mode);
    const sorted = times.toSorted((a, b) => a - b);
    const at = (share: number) => (sorted[Math.floor(share * (times.length - 1))]! * slowdown).toFixed(1);
    console.log(`  ${mode}: median ${at(0.5)} ms, 95 % under ${at(0.95)} ms`);
  }
  await setUp(page, { ...phone, dpr: 1 });
  const memory = await page.evaluate(async () => (await window.scene).memoryOver(500));
  console.log(`Memory of the text library after each hundred turns: ${memory.map((b) => b / 2 ** 20).join(', ')} MiB`);
}
