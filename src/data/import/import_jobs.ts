import { sha256Hex } from '../../common/sha256.ts';
import { inspectBookImport } from './inspect_book_import.ts';
import { prepareBookImport } from './prepare_book_import.ts';
import { readBytes } from './read_bytes.ts';
import { unwrapBookArchive } from './unwrap_book_archive.ts';

/** The heavy steps of an import. */
export const importJobs = {
  unwrap: unwrapBookArchive,
  inspect: inspectBookImport,
  prepare: prepareBookImport,
  digest: async (file: Blob) => sha256Hex(await readBytes(file)),
};

export type ImportJobs = typeof importJobs;
export type ImportJob = keyof ImportJobs;

export interface ImportRequest<J extends ImportJob = ImportJob> {
  readonly job: J;
  readonly input: Parameters<ImportJobs[J]>[0];
}

/** A refusal is a `FormatError` whose message the reader sees; anything else went wrong unexpectedly. */
export type ImportReply = { readonly value: unknown } | { readonly refusal: string } | { readonly failure: string };
