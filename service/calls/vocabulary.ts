import { serviceCode } from '../../src/data/api/service_code.ts';
import type { LocalService } from '../local_service.ts';
import { failed, succeeded } from '../replies.ts';

interface Word {
  readonly id: string;
  readonly surface: string;
  readonly source_lang: string;
  readonly entry_type: string;
  readonly book_id?: string;
  readonly created_at: string;
}

/** Each account's words and excerpts, the newest first. A text is there once for each language as either. */
export function addVocabulary(service: LocalService): void {
  const all = service.state.area<Record<string, Word[]>>('vocabulary', () => ({}));
  const wordsOf = (userId: string) => (all[userId] ??= []);
  const isExcerpt = ({ entry_type: type }: Pick<Word, 'entry_type'>) => type !== 'word';
  const { accounts } = service;

  service.on(
    'GET',
    '/api/app/v1/vocab',
    accounts.only(({ url: { searchParams: query } }, userId) => {
      const bookId = query.get('book_id');
      const words = wordsOf(userId)
        .filter((word) => bookId === null || word.book_id === bookId)
        .filter((word) => query.get('kind') !== 'excerpt' || isExcerpt(word));
      const offset = Number(query.get('offset') ?? 0);
      return succeeded({ list: words.slice(offset, offset + Number(query.get('limit') ?? 20)), total: words.length });
    }),
  );

  service.on(
    'POST',
    '/api/app/v1/vocab',
    accounts.only(async ({ request }, userId) => {
      const draft = (await request.json()) as Omit<Word, 'id' | 'created_at'>;
      if (!draft.surface?.trim()) return failed(400, serviceCode.failed, '词条不能为空');
      const words = wordsOf(userId);
      const identityOf = (word: typeof draft) => `${isExcerpt(word)} ${word.source_lang} ${word.surface}`;
      const known = words.findIndex((word) => identityOf(word) === identityOf(draft));
      const { id, created_at: createdAt } = words[known] ?? {
        id: service.state.nextId(),
        created_at: new Date().toISOString(),
      };
      if (known >= 0) words.splice(known, 1);
      words.unshift({ ...draft, id, created_at: createdAt });
      return succeeded(words[0]);
    }),
  );

  service.on(
    'DELETE',
    '/api/app/v1/vocab/:id',
    accounts.only(({ params }, userId) => {
      all[userId] = wordsOf(userId).filter(({ id }) => id !== params['id']);
      return succeeded();
    }),
  );

  service.on(
    'GET',
    '/api/app/v1/vocab/stats',
    accounts.only((_, userId) => {
      const [total, sentences] = [wordsOf(userId).length, wordsOf(userId).filter(isExcerpt).length];
      return succeeded({ total, words: total - sentences, sentences });
    }),
  );

  service.on(
    'GET',
    '/api/app/v1/vocab/sentence-books',
    accounts.only((_, userId) => {
      const counts = new Map<string, number>();
      for (const { book_id: book } of wordsOf(userId).filter(isExcerpt)) {
        if (book) counts.set(book, (counts.get(book) ?? 0) + 1);
      }
      return succeeded({ items: Array.from(counts, ([bookId, count]) => ({ book_id: bookId, count })) });
    }),
  );
}
