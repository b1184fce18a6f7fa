/*
 * Opens a local file in the plain reader without a session. A picked file goes to the state, which
 * makes a book of it and hands that to the callback given here; the callback pushes the reader.
 * Files from the intake take the same way without the button. The busy mark and the error text
 * come from the same state.
 */
import { useEffect } from 'react';
import { PlainReaderPage } from '../app/routes.tsx';
import { StorageNotice } from '../app/storage_notice.tsx';
import { externalBookIntake } from '../data/import/external_book_intake.ts';
import { bookImportErrorText } from '../data/import/import_messages.ts';
import { pickFile } from '../platform/file_picker.ts';
import { SecondaryActionButton, VunaGradientButton } from '../ui/controls/buttons.tsx';
import { PageScaffold } from '../ui/pages/page_scaffold.tsx';
import { useOwned } from '../ui/use_notifier.ts';
import { useViewContext } from '../ui/view_context.ts';
import styles from './offline_reading_page.module.css';
import { OfflineReadingState } from './offline_reading_state.ts';
import { prepareReading } from './prepare_reading.ts';

/** For readers who declined the agreements: nothing here goes online or is stored. */
export function OfflineReadingPage() {
  const context = useViewContext();
  const { tr, navigator, route } = context;
  const state = useOwned(
    () =>
      new OfflineReadingState(externalBookIntake, ({ title, lang, bytes }) => {
        // The bytes are loaded when `read` is called, not when the book is made.
        const read = async () => new Uint8Array(await bytes.arrayBuffer());
        // The key is the same for every book, so it can't tell two of them apart.
        const book = { key: 'offline', fileName: title, language: lang, read };
        // The state awaits this promise and takes no other book until it settles.
        return navigator.push('/offline-reader', () => <PlainReaderPage book={book} />);
      }),
  );
  useEffect(() => {
    // Not awaited: the reader's code loads while a file is still being chosen.
    void PlainReaderPage.load();
    prepareReading();
  }, []);

  const pick = async () => {
    const file = await pickFile();
    // With no file chosen the state isn't touched, so an earlier failure stays in view. `open`
    // settles only after the reader is closed.
    if (file) await state.open({ bytes: file, fileName: file.name });
  };

  return (
    <PageScaffold title={tr('离线阅读', 'Offline reading')} testId="offline-reading" wide>
      <div className={styles.content}>
        <p data-testid="offline-body">
          {tr(
            '可以阅读本机的 EPUB 和 TXT 文件。不会联网，也不保存阅读位置。',
            'Read EPUB and TXT files from this device. Nothing goes online, and your place is not saved.',
          )}
        </p>
        <StorageNotice />
        <VunaGradientButton
          label={tr('选择文件', 'Choose a file')}
          busy={state.isReading}
          onTap={pick}
          testId="offline-pick"
        />
        {state.failure !== undefined && (
          <p className={styles.failure} role="alert" data-testid="offline-error">
            {bookImportErrorText(state.failure, context.isEnglish)}
          </p>
        )}
        <SecondaryActionButton
          label={tr('重新查看协议', 'Review the agreements')}
          onTap={() => route.close()}
          testId="offline-review"
        />
      </div>
    </PageScaffold>
  );
}
