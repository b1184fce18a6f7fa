import type { ReactNode } from 'react';
import type { Bookmark } from '../../../data/notes/bookmark.ts';
import type { ReadingNote } from '../../../data/notes/reading_note.ts';
import type { VocabEntry } from '../../../data/vocab/vocab_entry.ts';
import { IconButton, SecondaryActionButton } from '../../../ui/controls/buttons.tsx';
import { Icon, type IconName } from '../../../ui/controls/icons.tsx';
import { DialogFrame, showVunaDialog } from '../../../ui/layers/vuna_dialog.tsx';
import { useViewContext, type ViewContext } from '../../../ui/view_context.ts';
import { showEditNoteDialog } from './note_forms.tsx';
import styles from './notes_items.module.css';
import type { NotesState } from './notes_state.ts';
import { bookmarkTitle } from './notes_texts.ts';

interface ItemProps<T> {
  readonly item: T;
  readonly state: NotesState;
  readonly onGoTo: (cfi: string) => void;
}

export function ExcerptItem({ item, state, onGoTo }: ItemProps<VocabEntry>) {
  const context = useViewContext();
  const { tr } = context;
  const { id, surface, gloss, contextCfi, sourceLang, targetLang } = item;
  return (
    <PlaceCard
      icon="quote"
      testId={`notes-sentence-${id}`}
      deleteLabel={tr('删除摘录', 'Delete excerpt')}
      onDelete={() => state.delete('excerpts', id)}
      onTap={() => (contextCfi ? onGoTo(contextCfi) : showExcerptDetails(context, item))}
    >
      <span className={styles.text} style={{ '--lines': 6 }} lang={sourceLang} dir="auto">
        {surface}
      </span>
      {gloss && (
        <span className={styles.aside} lang={targetLang}>
          {gloss}
        </span>
      )}
      <small>
        {contextCfi
          ? tr('点击回到原文', 'Tap to return to the text')
          : tr('旧摘录未保存位置 · 点击查看详情', 'This excerpt has no saved location · Tap for details')}
      </small>
    </PlaceCard>
  );
}

export function NoteItem({ item, state, onGoTo }: ItemProps<ReadingNote>) {
  const context = useViewContext();
  const { tr } = context;
  const { id, quote, body, cfi } = item;
  return (
    <article className={styles.note} data-testid={`notes-personal-${id}`}>
      <blockquote className={styles.aside} style={{ '--lines': 4 }} lang={state.language} dir="auto">
        {quote}
      </blockquote>
      <p className={styles.selectable} dir="auto">
        {body}
      </p>
      <div className={styles.actions}>
        <button type="button" disabled={cfi === ''} onClick={() => onGoTo(cfi)}>
          {tr('回到原文', 'Go to text')}
        </button>
        <button type="button" onClick={() => showEditNoteDialog(context, state.edit(item), state.language)}>
          {tr('编辑', 'Edit')}
        </button>
        <button type="button" onClick={() => state.delete('notes', id)}>
          {tr('删除', 'Delete')}
        </button>
      </div>
    </article>
  );
}

export function BookmarkItem({ item, state, onGoTo }: ItemProps<Bookmark>) {
  const context = useViewContext();
  const { tr } = context;
  const { id, cfi, createdAt } = item;
  const day = [createdAt.getFullYear(), createdAt.getMonth() + 1, createdAt.getDate()].join('/');
  return (
    <PlaceCard
      icon="bookmark"
      testId={`notes-bookmark-${id}`}
      deleteLabel={tr('删除书签', 'Delete bookmark')}
      onDelete={() => state.delete('bookmarks', id)}
      onTap={cfi ? () => onGoTo(cfi) : undefined}
    >
      <span className={styles.text} lang={item.label ? state.language : undefined} dir="auto">
        {bookmarkTitle(context, item)}
      </span>
      <small>{`${day} · ${tr('点击回到原文', 'Tap to return to the text')}`}</small>
    </PlaceCard>
  );
}

interface PlaceCardProps {
  readonly icon: IconName;
  readonly deleteLabel: string;
  readonly onTap: (() => void) | undefined;
  readonly onDelete: () => void;
  readonly testId: string;
  readonly children: ReactNode;
}

function PlaceCard({ icon, deleteLabel, onTap, onDelete, testId, children }: PlaceCardProps) {
  return (
    <article className={styles.place} data-testid={testId}>
      <button type="button" className={styles.open} disabled={!onTap} onClick={onTap}>
        <Icon name={icon} size={18} />
        <span className={styles.lines}>{children}</span>
      </button>
      <IconButton icon="trash" size={19} tooltip={deleteLabel} onTap={onDelete} />
    </article>
  );
}

function showExcerptDetails(context: ViewContext, { surface, gloss, sourceLang }: VocabEntry): void {
  void showVunaDialog(context, ({ tr, route }) => (
    <DialogFrame
      title={tr('摘录详情', 'Excerpt details')}
      actions={<SecondaryActionButton label={tr('关闭', 'Close')} onTap={() => route.close()} />}
    >
      <div className={styles.lines}>
        <p className={styles.selectable} lang={sourceLang} dir="auto">
          {surface}
        </p>
        {gloss && <p className={styles.selectable}>{gloss}</p>}
        <small>{tr('这条摘录未保存原文位置，无法直接定位。', 'This excerpt does not have a saved location.')}</small>
      </div>
    </DialogFrame>
  ));
}
