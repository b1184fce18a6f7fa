import { useEffect, useId, useRef } from 'react';
import { FilledButton, SecondaryActionButton, VunaGradientButton } from '../../../ui/controls/buttons.tsx';
import { TextInput } from '../../../ui/forms/text_input.tsx';
import { showVunaPanelSheet, useSheetHold } from '../../../ui/layers/panel_sheet.tsx';
import { DialogFrame, showVunaDialog } from '../../../ui/layers/vuna_dialog.tsx';
import { useNotifier } from '../../../ui/use_notifier.ts';
import { useViewContext, type ViewContext } from '../../../ui/view_context.ts';
import { longestNote, type NoteEditor, type NoteProblem } from './note_editor.ts';
import styles from './note_forms.module.css';

interface FormProps {
  readonly editor: NoteEditor;
  /** The quote's, where it is known. */
  readonly lang?: string | undefined;
}

interface SavingFormProps extends FormProps {
  /** Opens another such form for the editor, unless the page below has been closed too. */
  readonly showAgain: () => void;
}

export function showNewNoteSheet(context: ViewContext, editor: NoteEditor, lang: string): void {
  const options = { key: 'reader-note-sheet', label: context.tr('写笔记', 'Add note'), handle: true };
  const showAgain = () => context.route.closing || showNewNoteSheet(context, editor, lang);
  void showVunaPanelSheet(context, () => <NewNote {...{ editor, lang, showAgain }} />, options);
}

export function showEditNoteDialog(context: ViewContext, editor: NoteEditor, lang: string | undefined): void {
  const options = { key: 'notes-edit-dialog', tapOutsideCloses: false };
  const showAgain = () => context.route.closing || showEditNoteDialog(context, editor, lang);
  void showVunaDialog(context, () => <EditNote {...{ editor, lang, showAgain }} />, options);
}

function NewNote({ editor, lang, showAgain }: SavingFormProps) {
  const { tr } = useViewContext();
  const save = useSave(editor, showAgain);
  useSheetHold(editor.body !== '');
  return (
    <div className={styles.sheet}>
      <h2>{tr('写笔记', 'Add note')}</h2>
      <NoteFields
        editor={editor}
        lang={lang}
        hint={tr('记录你的理解、想法或疑问', 'Write your notes or questions')}
        mostLines={6}
        testId="reader-note-body"
        problems={{
          empty: tr('请填写笔记', 'Enter a note'),
          offline: tr('笔记未保存，请联网后重试', 'Note not saved. Connect to the internet and try again.'),
          failed: tr('保存失败，请重试', "Couldn't save. Try again."),
        }}
      />
      <VunaGradientButton
        label={editor.saving ? tr('保存中…', 'Saving…') : tr('保存笔记', 'Save note')}
        busy={editor.saving}
        testId="reader-note-save"
        onTap={save}
      />
    </div>
  );
}

function EditNote({ editor, lang, showAgain }: SavingFormProps) {
  const { tr, route } = useViewContext();
  const save = useSave(editor, showAgain);
  const cancel = () => {
    editor.discard();
    route.close();
  };
  const failed = tr('笔记保存失败，请重试', "Couldn't save the note. Try again.");
  return (
    <DialogFrame
      title={tr('编辑笔记', 'Edit note')}
      actions={
        <>
          <SecondaryActionButton label={tr('取消', 'Cancel')} onTap={cancel} />
          <FilledButton label={tr('保存', 'Save')} busy={editor.saving} testId="notes-edit-save" onTap={save} />
        </>
      }
    >
      <NoteFields
        editor={editor}
        lang={lang}
        hint={tr('写下你的想法', 'Write your thoughts')}
        mostLines={8}
        testId="notes-edit-body"
        problems={{ empty: tr('笔记内容不能为空', 'Enter a note'), offline: failed, failed }}
      />
    </DialogFrame>
  );
}

/** Follows the editor, and closes the form once the note is stored. Text that isn't comes back when the form is gone. */
function useSave(editor: NoteEditor, showAgain: () => void): () => Promise<void> {
  const { route } = useViewContext();
  useNotifier(editor);
  return async () => {
    if (await editor.save()) route.close();
    else if (route.closing) showAgain();
  };
}

interface NoteFieldsProps extends FormProps {
  readonly hint: string;
  readonly mostLines: number;
  readonly problems: Readonly<Record<NoteProblem, string>>;
  readonly testId: string;
}

function NoteFields({ editor, lang, hint, mostLines, problems, testId }: NoteFieldsProps) {
  const { body, problem } = editor;
  const problemId = useId();
  const below = useRef<HTMLDivElement>(null);
  // Above a keyboard the field alone may fill the room.
  useEffect(() => {
    if (problem) below.current?.scrollIntoView({ block: 'nearest' });
  }, [problem]);
  return (
    <div>
      <blockquote className={styles.quote} lang={lang} dir="auto">
        {editor.quote}
      </blockquote>
      <label className={styles.field}>
        <TextInput
          autoFocus
          dir="auto"
          value={body}
          lines={[3, mostLines]}
          maxLength={longestNote}
          placeholder={hint}
          readOnly={editor.saving}
          aria-label={hint}
          aria-invalid={problem !== undefined}
          aria-describedby={problemId}
          testId={testId}
          onChange={editor.setBody}
          ref={placeCaretAtEnd}
        />
      </label>
      <div ref={below} className={styles.below}>
        <p id={problemId} role="alert">
          {problem && problems[problem]}
        </p>
        <span>{`${[...body].length}/${longestNote}`}</span>
      </div>
    </div>
  );
}

function placeCaretAtEnd(field: HTMLTextAreaElement | null): void {
  field?.setSelectionRange(field.value.length, field.value.length);
}
