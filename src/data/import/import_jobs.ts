import { inspectBookImport } from './inspect_book_import.ts';
import { prepareBookImport } from './prepare_book_import.ts';
import { unwrapBookArchive } from './unwrap_book_archive.ts';

/** The heavy steps of an import. */
export const importJobs = { unwrap: unwrapBookArchive, inspect: inspectBookImport, prepare: prepareBookImport };

export type ImportJobs = typeof importJobs;
export type ImportJob = keyof ImportJobs;

export interface ImportRequest<J extends ImportJob = ImportJob> {
  readonly job: J;
  readonly input: Parameters<ImportJobs[J]>[0];
}

/** A refusal is a `FormatError` whose message the reader sees; anything else went wrong unexpectedly. */
export type ImportReply = { readonly value: unknown } | { readonly refusal: string } | { readonly failure: string };
