// Breaks the books of this checkout and of the corpus, and reads them: npm run fuzz [-- --cases 3000 --seed 1]. One case again: --seed 1234 --cases 1
import { fork } from 'node:child_process';
import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import type { SampleBook } from '../../service/content/catalog/sample_book.ts';
import { shortBooks } from '../../service/content/catalog/short_books.ts';
import { corpus, corpusBook } from '../corpus.ts';
import { mutate, seededRandom } from './mutate.ts';
import { readWholeBook } from './read_whole_book.ts';

const stepSeconds = 5;
const caseSeconds = 60;
const caseMegabytes = 1024;
const largestBook = 300_000;

/** What the reading process says before and after each case. */
type Report =
  | { readonly kind: 'start'; readonly seed: number; readonly book: string }
  | { readonly kind: 'end'; readonly result: string; readonly fault: string | undefined; readonly seconds: number };

if (process.send) readCases(Number(process.argv[2]), Number(process.argv[3]));
else await watchCases();

function readCases(first: number, end: number): void {
  const books = [...shortBooks(), ...booksOfCorpus()];
  const report = (message: Report) => process.send!(message);
  let seed = first;
  const next = () => {
    if (seed === end) return process.disconnect();
    const random = seededRandom(seed);
    const book = books[random(books.length)]!;
    report({ kind: 'start', seed, book: book.title });
    report({ kind: 'end', ...readCase(mutate(book.file(), random)) });
    seed++;
    // The messages leave between two cases.
    setImmediate(next);
  };
  next();
}

function booksOfCorpus(): Pick<SampleBook, 'title' | 'file'>[] {
  if (!corpus) return [];
  return ['mistakes', 'idpf', 'w3c', 'samples', 'books']
    .flatMap((folder) => readdirSync(join(corpus!, folder)).map((name) => join(folder, name)))
    .filter((name) => name.endsWith('.epub') && statSync(join(corpus!, name)).size < largestBook)
    .map((title) => ({ title, file: () => corpusBook(title) }));
}

function readCase(bytes: Uint8Array): { result: string; fault: string | undefined; seconds: number } {
  try {
    const { result, longestStep } = readWholeBook(bytes);
    const { name, seconds } = longestStep;
    const megabytes = process.resourceUsage().maxRSS / 1024;
    let fault: string | undefined;
    if (seconds > stepSeconds) fault = `${name} took ${seconds.toFixed(1)} s`;
    else if (megabytes > caseMegabytes) fault = `took ${megabytes.toFixed(0)} MB`;
    return { result, fault, seconds };
  } catch (error) {
    return { result: 'fault', fault: error instanceof Error ? error.stack : String(error), seconds: 0 };
  }
}

async function watchCases(): Promise<void> {
  const { values } = parseArgs({ options: { cases: { type: 'string' }, seed: { type: 'string' } } });
  const first = Number(values.seed ?? 1);
  const end = first + Number(values.cases ?? 3000);
  const counts: Record<string, number> = {};
  let slowest = 0;
  let seed = first;
  while (seed < end) {
    seed = await watchProcess(seed, end, ({ result, seconds }) => {
      counts[result] = (counts[result] ?? 0) + 1;
      slowest = Math.max(slowest, seconds);
    });
  }
  console.log(`${end - first} broken books: ${JSON.stringify(counts)}; the longest step took ${slowest.toFixed(1)} s`);
  if (counts['fault']) process.exitCode = 1;
}

/** Has a process read from one seed on, until it is done or a case ends it. Answers the seed to go on with. */
function watchProcess(
  first: number,
  end: number,
  onCase: (outcome: { result: string; seconds: number }) => void,
): Promise<number> {
  return new Promise((resolve) => {
    const child = fork(process.argv[1]!, [String(first), String(end)], {
      execArgv: [`--max-old-space-size=${caseMegabytes}`],
    });
    let seed = first;
    let book = '';
    let timer: NodeJS.Timeout | undefined;
    const onFault = (fault: string) => {
      onCase({ result: 'fault', seconds: 0 });
      console.log(`\nseed ${seed} (${book}): ${fault}`);
    };
    child.on('message', (message: Report) => {
      clearTimeout(timer);
      if (message.kind === 'start') {
        ({ seed, book } = message);
        timer = setTimeout(() => child.kill('SIGKILL'), caseSeconds * 1000);
        return;
      }
      if (message.fault) onFault(message.fault);
      else onCase(message);
      seed++;
      // A process never shrinks: after a large case it would blame the next ones.
      if (message.fault) child.kill('SIGTERM');
    });
    child.on('exit', (code, signal) => {
      clearTimeout(timer);
      const isSound = code === 0 || signal === 'SIGTERM';
      if (!isSound) onFault(signal === 'SIGKILL' ? 'hangs' : `ends the process (${signal ?? code})`);
      resolve(isSound ? seed : seed + 1);
    });
  });
}
