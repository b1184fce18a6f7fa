import type { AppScope } from '../../../app/app_scope.ts';
import { debugLog, describeError } from '../../../common/debug_log.ts';
import { boundingRect, rectHeight, rectWidth } from '../../../common/geometry.ts';
import { saveExcerpt } from '../../../data/vocab/book_excerpts.ts';
import { VocabDraft } from '../../../data/vocab/vocab_draft.ts';
import { afterFrame } from '../../../engine/reader/context/after_frame.ts';
import type { HitMessage } from '../../../engine/reader/context/hit_message.ts';
import type { ReaderSelection } from '../../../engine/reader/text/hit_tester.ts';
import type { ReaderSelectionAction } from '../../../engine/settings/reader_options.ts';
import { copyText } from '../../../platform/clipboard.ts';
import type { BookDictionary } from '../book_dictionary.ts';
import { targetLangOf } from '../cards/card_context.ts';
import type { CardHost } from '../cards/card_host.ts';
import { longestExcerpt } from '../cards/excerpt_saver.ts';
import type { ReadAloud } from '../cards/read_aloud.ts';
import type { AnnotationMarks } from '../notes/annotation_marks.ts';
import { NoteEditor } from '../notes/note_editor.ts';
import type { OpenReading } from '../open_reading.ts';

/** In UTF-16 units; what is longer is translated as a paragraph. */
const longestSentence = 500;

export interface SelectionNeeds {
  readonly reading: OpenReading;
  readonly dictionary: BookDictionary;
  readonly cards: CardHost;
  readonly speech: ReadAloud;
  readonly marks: AnnotationMarks;
  readonly services: Pick<AppScope, 'readerSettings' | 'vocabRepository' | 'excerpts' | 'notes'>;
  readonly showNoteSheet: (editor: NoteEditor, language: string) => void;
}

/** Does with a selected passage what was chosen from its menu, and tells the reader how it went. */
export class SelectionActions {
  constructor(private readonly _needs: SelectionNeeds) {}

  /** Never rejects. Nothing is awaited before the action begins: clipboard, keyboard and voice want the tap itself. */
  readonly run = async (action: ReaderSelectionAction, selection: ReaderSelection): Promise<void> => {
    const { reading, dictionary, cards, speech } = this._needs;
    if (!reading.isCurrent()) return;
    const hit = hitOf(selection);
    const language = dictionary.languageForHit(hit);
    try {
      switch (action) {
        case 'copy':
          return await this._copy(selection);
        case 'excerpt':
          return await this._saveExcerpt(selection, language);
        case 'note':
          return this._writeNote(selection, language);
        case 'translate':
          return cards.open({ ...hit, language });
        case 'readAloud':
          return await speech.read(selection.text, language);
      }
    } catch (error) {
      debugLog(`The selection's "${action}" failed: ${describeError(error)}`);
      reading.toast(({ tr }) => tr('操作失败，请稍后重试', 'Something went wrong. Try again later.'));
    }
  };

  private async _copy({ text }: ReaderSelection): Promise<void> {
    if (!(await copyText(text))) throw new Error('The clipboard was refused.');
    this._needs.reading.toast(({ tr }) => tr('已复制', 'Copied'));
  }

  private async _saveExcerpt({ text, cfi }: ReaderSelection, language: string): Promise<void> {
    const { reading, marks, services } = this._needs;
    if (!cfi) {
      return reading.toast(({ tr }) =>
        tr('请在同一章节内选择摘录，以保留原文位置', 'Select text within one chapter to save its location.'),
      );
    }
    if (isTooLong(text)) {
      return reading.toast(({ tr }) =>
        tr('摘录最多 2000 字，请缩小选择范围', 'Excerpts can be up to 2,000 characters. Select a shorter passage.'),
      );
    }
    const draft = new VocabDraft({
      surface: text,
      bookId: reading.book?.bookId,
      entryType: 'sentence',
      contextCfi: cfi,
      sourceLang: language,
      targetLang: targetLangOf({ settings: services.readerSettings }),
    });
    const outcome = await saveExcerpt(services, reading.bookKey, draft);
    marks.onExcerptSaved(cfi);
    reading.toast(({ tr }) =>
      outcome === 'saved'
        ? tr('已保存摘录，可在本书笔记中查看', "Excerpt saved to this book's notes")
        : tr('摘录已保存在本机，联网后同步', "Excerpt saved on this device. It will sync when you're online."),
    );
  }

  private _writeNote({ text, cfi }: ReaderSelection, language: string): void {
    const { reading, marks, services, showNoteSheet } = this._needs;
    if (!cfi || isTooLong(text)) {
      return reading.toast(({ tr }) =>
        tr('请选择可定位的原文，最多 2000 字', 'Select up to 2,000 characters from the text.'),
      );
    }
    const store = async (body: string) => {
      reading.check();
      await services.notes.add(reading.bookKey, body, cfi, text);
      marks.onSaved();
      // Once the form has closed: a screen reader drops it for the word to which the focus returns.
      void afterFrame().then(() => reading.toast(({ tr }) => tr('已保存笔记', 'Note saved')));
    };
    showNoteSheet(new NoteEditor(text, '', services.notes.draft(reading.bookKey, cfi), store), language);
  }
}

function isTooLong(text: string): boolean {
  return [...text].length > longestExcerpt;
}

/** Its card keeps clear of all its lines. */
function hitOf({ text, cfi, rects, ranges, language }: ReaderSelection): HitMessage {
  const box = boundingRect(rects);
  const rect = box && { x: box.left, y: box.top, width: rectWidth(box), height: rectHeight(box) };
  const kind = text.length <= longestSentence ? 'sentence' : 'paragraph';
  return { kind, text, context: undefined, language, cfi, rect, ranges };
}
