// Finds imports that cross a border between the rooms of src/. docs/design.md draws the house.
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { posix } from 'node:path';

const pages = 'engine/(paint|layout|settings)';
/** These run in the worker and on the page: plain data and functions only. */
const steps = 'engine/(text|cfi|book|box|css|dom)';

/** What each place may import besides itself. A file that lies in two of them may import what either allows. */
const allowed = {
  main: ['start', 'app', 'ui', 'data', 'platform', 'react'],
  start: ['app', 'ui', 'data', 'engine', 'platform', 'common', 'react'],
  'features/\\w+': ['app', 'ui', 'dict', 'tts', 'data', 'engine', 'skia', 'platform', 'common', 'react'],
  app: ['ui', 'dict', 'tts', 'data', 'engine', 'skia', 'platform', 'common', 'react'],
  'app/routes': ['features'],
  // Tests use the services as the app wires them, not a copy that falls behind.
  'app/testing': ['start'],
  ui: ['platform', 'common', 'react'],
  dict: ['data', 'engine', 'platform', 'common'],
  tts: ['platform', 'common'],
  data: ['engine', 'platform', 'common'],
  'engine/reader': ['engine', 'skia', 'platform', 'common'],
  'engine/reader/views': ['ui', 'react'],
  [pages]: [pages, steps, 'skia', 'platform', 'common'],
  'engine/worker': [steps, 'platform', 'common'],
  [steps]: [steps, 'common'],
  skia: ['platform', 'common', 'canvaskit-wasm'],
  platform: ['common'],
  common: [],
};
const forTests = /\/testing\/|\.test\.|^\.\.\/(?!assets|node_modules)/;

/** Any path in quotes counts if something lies there: workers, styles and types are reached by more than `import`. */
const imports = /['"`](\.\.?\/[^'"`?*{\n]+)|(?:from|import)[\s(]+['"](react|canvaskit-wasm)\b/g;

/** An import may leave the ending out. */
const exists = (path) => ['', '.ts', '.tsx'].some((ending) => existsSync(`src/${path}${ending}`));
const placeOf = (path, place) => path.match(`^${place}\\b`)?.[0];

function faultOf(file, target) {
  if (forTests.test(target) && !forTests.test(file)) return 'which is for tests alone';
  const known = Object.entries(allowed).flatMap(([place, others]) => {
    const own = placeOf(file, place);
    return own ? [own, ...others] : [];
  });
  if (target.startsWith('../') || known.some((place) => placeOf(target, place))) return undefined;
  return `but may import only ${known.join(', ') || 'what the table allows it'}`;
}

for (const name of readdirSync('src', { recursive: true })) {
  if (!/\.(tsx?|js|css)$/.test(name)) continue;
  const file = name.replaceAll('\\', '/');
  for (const [, path, library] of readFileSync(`src/${file}`, 'utf8').matchAll(imports)) {
    const target = library ?? posix.join(posix.dirname(file), path);
    const fault = (library || exists(target)) && faultOf(file, target);
    if (!fault) continue;
    console.error(`src/${file} imports ${library ?? path}, ${fault}.`);
    process.exitCode = 1;
  }
}
if (process.exitCode) {
  console.error(`
The table in tools/borders.mjs tells who may import whom. Screens reach each other through app/routes.tsx, and what
several rooms need lies in one below them.`);
}
