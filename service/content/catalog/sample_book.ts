import { strFromU8, unzipSync } from 'fflate';
import { sum } from '../../../src/common/sum.ts';
import { buildEpub } from '../../../src/data/import/build_epub.ts';
import type { TxtChapter } from '../../../src/data/import/txt_chapters.ts';

export interface BookFacts {
  readonly id: string;
  readonly title: string;
  readonly titleZh: string;
  readonly author: string;
  readonly authorZh: string;
  readonly lang: string;
  readonly level: number;
  /** The id of a sub-category. */
  readonly category: string;
  readonly description: string;
}

/** A whole book of the sample catalogue. */
export interface SampleBook extends BookFacts {
  readonly words: number;
  readonly file: () => Uint8Array<ArrayBuffer>;
  /** A PNG; without one the service draws a cover. */
  readonly cover?: Uint8Array<ArrayBuffer>;
}

/** The file is built when it is first asked for, and kept. */
export function bookOfChapters(facts: BookFacts, chapters: readonly TxtChapter[]): SampleBook {
  let file: Uint8Array<ArrayBuffer> | undefined;
  const words = sum(chapters.map(({ text }) => countWords(text)));
  return { ...facts, words, file: () => (file ??= buildEpub({ ...facts, chapters })) };
}

export function bookOfEpub(facts: BookFacts, file: Uint8Array<ArrayBuffer>): SampleBook {
  const documents = Object.values(unzipSync(file, { filter: ({ name }) => name.endsWith('.xhtml') }));
  const words = sum(documents.map((bytes) => countWords(strFromU8(bytes).replace(/<[^>]*>/g, ' '))));
  return { ...facts, words, file: () => file };
}

function countWords(text: string): number {
  return text.match(/\p{L}[\p{L}’'-]*/gu)?.length ?? 0;
}
