// Builds the app and the pages that only tests open, and serves both, under the policy that docs/shipping.md
// recommends: node tools/serve_tests.mjs PORT
import { cpSync, readFileSync } from 'node:fs';
import { build, preview } from 'vite';

const port = Number(process.argv[2]);
// A build of its own, so that a running `npm start` keeps its files and two runs don't meet.
const outDir = `node_modules/.cache/vuna/e2e-${port}`;

process.env['VITE_BUILD_NUMBER'] = '37';
await build({ logLevel: 'warn', build: { outDir, emptyOutDir: true } });
// The catalogue's tests open none of those pages; they only need the fonts that come with them.
if (process.env['VITE_EDITION'] === 'catalog') cpSync('assets/fonts', outDir, { recursive: true });
else await build({ configFile: 'e2e/pages.config.ts', logLevel: 'warn', build: { outDir } });
const [, policy] = /Content-Security-Policy: (.+)/.exec(readFileSync('docs/shipping.md', 'utf8'));
const headers = { 'content-security-policy': policy };
await preview({ build: { outDir }, preview: { host: 'localhost', port, strictPort: true, headers } });
