// Prints every figure beside its bar, one measurement after the other: npm run bench [-- layout shelf …]
import { spawnSync } from 'node:child_process';

const all = [
  'reading_screen',
  'dictionary',
  'layout',
  'page_turns',
  'book_worker',
  'shelf',
  'search_hits',
  'years',
  'long_evening',
];
const wanted = process.argv.length > 2 ? process.argv.slice(2) : all;

for (const name of wanted) {
  if (!all.includes(name)) throw new Error(`There is no "${name}" to measure, only ${all.join(', ')}.`);
  console.log(`\n${name}`);
  const { status } = spawnSync(process.execPath, ['tools/run.mjs', `tools/bench/${name}.ts`], { stdio: 'inherit' });
  if (status !== 0) process.exitCode = 1;
}
