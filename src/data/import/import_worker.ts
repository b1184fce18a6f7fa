import { FormatError } from '../../common/errors.ts';
import { type BookFile, isBookArchiveName } from './book_file.ts';
import type { ImportJob, ImportJobs, ImportReply, ImportRequest } from './import_jobs.ts';
import type { BookImportPreview } from './inspect_book_import.ts';
import type { BookImportChoice, PreparedBookImport } from './prepare_book_import.ts';

// Each step has a thread of its own for as long as it takes, so that the page never waits and the memory comes back.
// All of them throw a `FormatError` with the message for the reader; `bookImportErrorText` has its English text.

/** The one book in a ZIP; any other file as it is. */
export async function unwrapBookArchiveAsync(file: BookFile): Promise<BookFile> {
  return isBookArchiveName(file.fileName) ? runInWorker('unwrap', file) : file;
}

/** Sees that a file is a sound EPUB or plain text, and tells what it is. */
export function inspectBookImportAsync(file: BookFile): Promise<BookImportPreview> {
  return runInWorker('inspect', file);
}

/** The inspected file as an EPUB, with the title, author and language that were chosen. */
export function prepareBookImportAsync(choice: BookImportChoice): Promise<PreparedBookImport> {
  return runInWorker('prepare', choice);
}

/** The file's SHA-256; a browser needs the whole file in memory for it. */
export function fileDigestAsync(file: Blob): Promise<string> {
  return runInWorker('digest', file);
}

async function runInWorker<J extends ImportJob>(
  job: J,
  input: ImportRequest<J>['input'],
): Promise<Awaited<ReturnType<ImportJobs[J]>>> {
  type Result = Awaited<ReturnType<ImportJobs[J]>>;
  // Tests and tools in Node work in their own thread. The app's build drops this branch and what it loads.
  if (import.meta.env.SSR) {
    const { importJobs } = await import('./import_jobs.ts');
    return (importJobs[job] as (given: typeof input) => Promise<Result>)(input);
  }
  const worker = new Worker(new URL('./import.worker.ts', import.meta.url), { type: 'module', name: 'vuna-import' });
  try {
    const reply = await new Promise<ImportReply>((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<ImportReply>) => resolve(data);
      worker.onerror = ({ message }) => reject(new Error(message || 'The import could not be started.'));
      worker.postMessage({ job, input } satisfies ImportRequest);
    });
    if ('refusal' in reply) throw new FormatError(reply.refusal);
    if ('failure' in reply) throw new Error(reply.failure);
    return reply.value as Result;
  } finally {
    worker.terminate();
  }
}
