import { StorageNotice } from '../app/storage_notice.tsx';
import { useViewContext } from '../common/view_context.ts';
import { SecondaryActionButton } from '../common/widgets/buttons.tsx';
import { PageScaffold } from '../common/widgets/page_scaffold.tsx';
import styles from './offline_reading_page.module.css';

/** For readers who declined the agreements: nothing here goes online or is stored. */
export function OfflineReadingPage() {
  const { tr, route } = useViewContext();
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
        <SecondaryActionButton
          label={tr('重新查看协议', 'Review the agreements')}
          onTap={() => route.close()}
          testId="offline-review"
        />
      </div>
    </PageScaffold>
  );
}
