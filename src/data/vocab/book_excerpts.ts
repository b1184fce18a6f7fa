import { isCatalogBook } from '../records/book_key.ts';
import type { LocalExcerptStore } from './local_excerpt_store.ts';
import type { VocabDraft } from './vocab_draft.ts';
import type { VocabEntry } from './vocab_entry.ts';
import { VocabQueuedException, type VocabRepository } from './vocab_repository.ts';

/** A catalogue book's excerpts lie in the vocabulary, those of all other books on the device. */
export interface ExcerptStores<Vocab extends keyof VocabRepository, Local extends keyof LocalExcerptStore> {
  readonly vocabRepository: Pick<VocabRepository, Vocab>;
  readonly excerpts: Pick<LocalExcerptStore, Local>;
}

export function listExcerpts(
  { vocabRepository, excerpts }: ExcerptStores<'excerptsForBook', 'list'>,
  bookKey: string,
): Promise<readonly VocabEntry[]> {
  return isCatalogBook(bookKey) ? vocabRepository.excerptsForBook(bookKey) : excerpts.list(bookKey);
}

/** "queued": the service will get it when it can be reached. */
export async function saveExcerpt(
  { vocabRepository, excerpts }: ExcerptStores<'add', 'save'>,
  bookKey: string,
  draft: VocabDraft,
): Promise<'saved' | 'queued'> {
  try {
    await (isCatalogBook(bookKey) ? vocabRepository.add(draft) : excerpts.save(bookKey, draft));
    return 'saved';
  } catch (error) {
    if (error instanceof VocabQueuedException) return 'queued';
    throw error;
  }
}

export function removeExcerpt(
  { vocabRepository, excerpts }: ExcerptStores<'delete', 'remove'>,
  bookKey: string,
  excerpt: VocabEntry,
): Promise<void> {
  return isCatalogBook(bookKey) ? vocabRepository.delete(excerpt) : excerpts.remove(bookKey, excerpt.id);
}
