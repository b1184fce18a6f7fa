import { StorageNotice } from '../app/storage_notice.tsx';
import { useViewContext } from '../common/view_context.ts';
import { EmptyState } from '../common/widgets/empty_state.tsx';
import { PageScaffold } from '../common/widgets/page_scaffold.tsx';
import styles from './shelf_page.module.css';

export function ShelfPage() {
  const { tr } = useViewContext();
  return (
    <PageScaffold padding="16px">
      <StorageNotice />
      <h1 className={styles.title}>{tr('阅读', 'Read')}</h1>
      <div className={styles.empty}>
        <EmptyState
          title={tr('读原著，也读懂原著', 'Read originals with confidence')}
          message={tr('从一本适合你的书开始', 'Start with a book that suits you')}
        />
      </div>
    </PageScaffold>
  );
}
