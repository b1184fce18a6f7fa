import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { build } from 'vite';
import { expect, test } from 'vitest';
import { offlineApp } from './offline_app.ts';

test("the device keeps the app's files, and leaves the publisher's own pages and settings to the server", async () => {
  const root = mkdtempSync(join(tmpdir(), 'vuna-offline-app-'));
  const files = {
    'index.html': '<link rel="manifest" href="/manifest.webmanifest"><script type="module" src="/start.js"></script>',
    'start.js': 'document.title = "Vuna";',
    'public/icon.svg': '<svg/>',
    'public/manifest.webmanifest': '{ "icons": [{ "src": "/icon.svg" }] }',
    'public/_headers': '',
    'public/404.html': '',
    'public/assets/web.config': '',
    'public/legal/terms/index.html': 'Terms',
    'public/legal/terms/style.css': '',
  };
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(root, path)), { recursive: true });
    writeFileSync(join(root, path), text);
  }
  await build({
    root,
    configFile: false,
    logLevel: 'silent',
    plugins: offlineApp(),
    build: { outDir: join(root, 'dist') },
  });
  const worker = readFileSync(join(root, 'dist/service_worker.js'), 'utf8');
  rmSync(root, { recursive: true });
  const kept = [...worker.matchAll(/^ {2}"(\/.*)",$/gm)].map(([, path]) => path);
  expect(kept).toEqual([expect.stringMatching(/^\/assets\/index-.*\.js$/), '/icon.svg', '/', '/manifest.webmanifest']);
});
