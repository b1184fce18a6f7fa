import { buildEpub } from '../../src/data/import/build_epub.ts';
import { sampleBooks } from '../content/sample_books.ts';
import { sampleTexts } from '../content/sample_texts.ts';
import type { LocalService } from '../local_service.ts';
import { failed, succeeded } from '../replies.ts';

/** The books of the sample catalogue, each with its file. */
export function addBooks(service: LocalService): void {
  const { accounts } = service;

  service.on(
    'GET',
    '/api/app/v1/books/:id',
    accounts.only(({ params }) => {
      const book = sampleBooks[params['id']!];
      if (!book) return failed(404, 10305, '书目不存在或未上架');
      const others = Object.values(sampleBooks).filter((other) => other !== book);
      return succeeded({ ...book, download_url: `/api/app/v1/books/${book.id}/file`, similar: others.slice(0, 3) });
    }),
  );

  service.on(
    'GET',
    '/api/app/v1/books/:id/file',
    accounts.only(({ params }) => {
      const book = sampleBooks[params['id']!];
      if (!book) return failed(404, 10305, '书目不存在或未上架');
      const chapters = [{ title: book.title, text: sampleTexts[book.id]!.join('\n') }];
      const file = buildEpub({ title: book.title, author: book.author, lang: book.lang, chapters });
      const headers = { 'content-type': 'application/epub+zip', 'content-length': `${file.length}` };
      return new Response(file, { headers });
    }),
  );
}
