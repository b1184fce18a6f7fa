import { memo } from 'react';
import type { LanguageContext } from '../../../common/app_language.ts';
import { SwipeToDelete } from '../../../ui/lists/swipe_to_delete.tsx';
import { useViewContext, type ViewContext } from '../../../ui/view_context.ts';
import { languageLabel } from '../language_filter.tsx';
import { confirmWordDeletion, deleteWord } from './delete_word.tsx';
import type { VocabWord } from './vocab_list.ts';
import styles from './vocab_page.module.css';
import type { VocabPageState } from './vocab_page_state.ts';

interface VocabTileProps {
  readonly word: VocabWord;
  readonly separated: boolean;
  readonly state: VocabPageState;
  /** Outlives the row, which is gone by the time its deletion is told. */
  readonly page: ViewContext;
}

export const VocabTile = memo(function VocabTile({ word, separated, state, page }: VocabTileProps) {
  const context = useViewContext();
  const { entry, language, count, bookTitle } = word;
  const { id, surface, gloss, bookId } = entry;
  return (
    <div>
      {separated && <div className={styles.separator} data-testid={`vocab-separator-${id}`} />}
      <SwipeToDelete
        label={context.tr(`删除「${surface}」`, `Delete “${surface}”`)}
        confirm={() => confirmWordDeletion(page, entry)}
        onDelete={() => deleteWord(page, state, entry)}
        testId={`vocab-dismiss-${id}`}
      >
        <div className={styles.tile} data-testid={`vocab-entry-${id}`}>
          <div className={styles.head}>
            <h3 lang={language} dir="auto">
              {surface}
            </h3>
            <span data-testid={`vocab-lang-${id}`}>{languageLabel(context, language)}</span>
          </div>
          {/* From a translation or the Chinese dictionary: the entry doesn't tell which. */}
          {gloss && (
            <p className={styles.gloss} lang={/\p{Script=Han}/u.test(gloss) ? 'zh' : 'en'}>
              {gloss}
            </p>
          )}
          <p className={styles.small} data-testid={`vocab-translation-count-${id}`}>
            {countText(context, count)}
          </p>
          {bookId && <p className={styles.small}>{bookTitle || `${context.tr('书号', 'Book')} ${bookId}`}</p>}
        </div>
      </SwipeToDelete>
    </div>
  );
});

function countText({ tr }: LanguageContext, count: number | undefined): string {
  if (count === undefined) return tr('翻译次数暂不可用', 'Translation count unavailable');
  if (count === 0) return tr('翻译次数尚未记录', 'No translation count yet');
  return tr(`翻译 ${count} 次（本机）`, `Translations: ${count} (this device)`);
}
