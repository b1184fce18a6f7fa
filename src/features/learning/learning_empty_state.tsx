import { Icon } from '../../ui/controls/icons.tsx';
import { useViewContext } from '../../ui/view_context.ts';
import styles from './learning_empty_state.module.css';

export function LearningEmptyState({ testId }: { readonly testId?: string }) {
  const { tr } = useViewContext();
  return (
    <div className={styles.empty} data-testid={testId}>
      <div className={styles.picture}>
        <Icon name="book" size={66} strokeWidth={1.4} />
        <Icon name="sparkle" size={25} filled />
      </div>
      <p>{tr('暂无数据', 'No data yet')}</p>
    </div>
  );
}
