/*
 * Shows the title, author and language found in a file and lets the reader correct them. The edits
 * stay in the dialog's state until confirm closes the route with them; a cancel closes it with
 * undefined. The cover loads by itself in CoverPreview, so the form can be used before it has
 * come, or without it.
 */
import { useEffect, useState } from 'react';
import type { LanguageContext } from '../../common/app_language.ts';
import { bookLanguageName } from '../../common/book_language.ts';
import { debugLog, describeError } from '../../common/debug_log.ts';
import { longestAuthor, longestTitle } from '../../data/import/book_file.ts';
import type { BookCoverFile } from '../../data/import/epub_facts.ts';
import { importedBookAuthorForDisplay, unknownAuthor } from '../../data/import/import_messages.ts';
import type { BookImportPreview } from '../../data/import/inspect_book_import.ts';
import { boundedCoverImage, type BoundedImage } from '../../ui/books/bounded_cover_image.ts';
import { BitmapCanvas } from '../../ui/books/bounded_picture.tsx';
import { FilledButton, SecondaryActionButton } from '../../ui/controls/buttons.tsx';
import { Icon } from '../../ui/controls/icons.tsx';
import { AccountInput } from '../../ui/forms/account_form.tsx';
import { DialogFrame, showVunaDialog } from '../../ui/layers/vuna_dialog.tsx';
import { useViewContext, type ViewContext } from '../../ui/view_context.ts';
import styles from './import_confirmation.module.css';

/**
 * What the reader may change. The caller spreads it into the import choice, beside the preview as
 * it was read.
 */
export type BookDetails = Pick<BookImportPreview, 'title' | 'author' | 'lang'>;

/** Lets the reader mend what a file says of itself. */
export function showImportConfirmation(
  context: ViewContext,
  preview: BookImportPreview,
): Promise<BookDetails | undefined> {
  return showVunaDialog(context, () => <ImportConfirmation preview={preview} />, { key: 'import-dialog' });
}

function ImportConfirmation({ preview }: { readonly preview: BookImportPreview }) {
  const context = useViewContext();
  const { tr, route } = context;
  const [title, setTitle] = useState(preview.title);
  // The form of the author that shows depends on the interface language. It is kept apart from
  // preview.author so that confirm can tell whether the reader changed it.
  const shownAuthor = importedBookAuthorForDisplay(preview.author, context.isEnglish);
  const [author, setAuthor] = useState(shownAuthor);
  const [lang, setLang] = useState(preview.lang);

  const confirm = () => {
    // A title of nothing but blanks leaves the dialog open.
    if (title.trim() === '') return;
    // An untouched author goes back as the file gave it, so that wording made for display isn't
    // stored. An edited one is trimmed: " Ann " becomes "Ann", while blanks become empty and then
    // unknownAuthor.
    const chosen = author === shownAuthor ? preview.author : author.trim();
    route.close({ title: title.trim(), author: chosen || unknownAuthor, lang } satisfies BookDetails);
  };

  // The counters spread the text to count code points, so an emoji such as 😀 counts as 1, where
  // length would say 2.
  return (
    <DialogFrame
      title={tr('确认导入', 'Confirm import')}
      actions={
        <>
          <SecondaryActionButton label={tr('取消', 'Cancel')} onTap={() => route.close()} />
          <FilledButton label={tr('导入并阅读', 'Import and read')} testId="import-confirm" onTap={confirm} />
        </>
      }
    >
      <div className={styles.form}>
        {preview.cover && <CoverPreview cover={preview.cover} />}
        <AccountInput
          label={tr('书名', 'Title')}
          value={title}
          onChange={setTitle}
          maxLength={longestTitle}
          counter={`${[...title].length}/${longestTitle}`}
        />
        <AccountInput
          label={tr('作者', 'Author')}
          value={author}
          onChange={setAuthor}
          maxLength={longestAuthor}
          counter={`${[...author].length}/${longestAuthor}`}
        />
        <label className={styles.language}>
          <span>{tr('原文语言', 'Book language')}</span>
          <select value={lang} data-testid="import-language" onChange={({ target }) => setLang(target.value)}>
            {languageChoices(context, preview.lang).map(([code, name]) => (
              <option key={code} value={code}>
                {name}
              </option>
            ))}
          </select>
          <Icon name="chevron-down" size={18} />
        </label>
      </div>
    </DialogFrame>
  );
}

/** The book's own language is always among them: what shows is what is stored. */
function languageChoices({ tr, isEnglish }: LanguageContext, own: string): readonly (readonly [string, string])[] {
  // A Map keeps the order of insertion: these seven come first, and a book in "it" adds Italian as
  // the eighth. Without that entry the select would hold a value that none of its options has.
  const choices = new Map([
    ['en', tr('英语', 'English')],
    ['es', tr('西班牙语', 'Spanish')],
    ['fr', tr('法语', 'French')],
    ['de', tr('德语', 'German')],
    ['zh', tr('中文', 'Chinese')],
    ['ja', tr('日语', 'Japanese')],
    ['pt', tr('葡萄牙语', 'Portuguese')],
  ]);
  if (!choices.has(own)) choices.set(own, bookLanguageName(own, { english: isEnglish }));
  return [...choices];
}

/** Holds its place from the start, so that the fields don't move; gives it up when the picture is damaged. */
function CoverPreview({ cover }: { readonly cover: BookCoverFile }) {
  // Undefined until the picture is decoded, then the picture or "damaged".
  const [image, setImage] = useState<BoundedImage | 'damaged'>();
  // Depends on the cover object alone, so typing in the form doesn't decode it again.
  useEffect(() => {
    boundedCoverImage(new Blob([cover.bytes]), 300).then(setImage, (error: unknown) => {
      debugLog(`The cover does not show: ${describeError(error)}`);
      setImage('damaged');
    });
  }, [cover]);
  if (image === 'damaged') return null;
  // Until the picture is there the ratio is undefined and the style sheet alone shapes the box. A
  // picture of 200 by 300 then sets it to about 0.67.
  return (
    <div className={styles.cover} style={{ aspectRatio: image && image.width / image.height }}>
      {image && <BitmapCanvas bitmap={image.bitmap} testId="import-cover" />}
    </div>
  );
}
