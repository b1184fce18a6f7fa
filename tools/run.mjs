// Runs a TypeScript tool of this folder in Node: node tools/run.mjs tools/inspect.ts [arguments]
import { mkdirSync, rmSync } from 'node:fs';
import { basename, resolve } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { installPackages } from './install.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const caller = process.cwd();
process.chdir(root);
installPackages();
const { build } = await import('vite');

const [entry, ...rest] = process.argv.slice(2);
const name = basename(entry, '.ts');
// Inside node_modules, so that the bundle finds the packages; a folder a run, as several may run at once.
const out = resolve('node_modules/.cache/vuna', `${name}-${process.pid}`);
mkdirSync(out, { recursive: true });
process.on('exit', () => rmSync(out, { recursive: true, force: true }));
await build({
  configFile: false,
  logLevel: 'error',
  plugins: [
    {
      name: 'source-addresses',
      // Modules find their files beside their source, not beside the bundle.
      transform: (code, id) =>
        id.includes('node_modules') ? null : code.replaceAll('import.meta.url', JSON.stringify(pathToFileURL(id))),
    },
  ],
  build: {
    ssr: entry,
    outDir: out,
    target: 'node20',
    minify: false,
    rollupOptions: {
      // A tool prints its answer alone.
      output: { entryFileNames: `${name}.mjs`, banner: 'console.debug = () => {};' },
    },
  },
});
process.chdir(caller);
const bundle = resolve(out, `${name}.mjs`);
process.argv = [process.argv[0], bundle, ...rest];
await import(pathToFileURL(bundle).href);
