import { useSelected } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import type { PullGesture } from './pull_gesture.ts';
import styles from './pull_view.module.css';

/** The strip that says what a pull will do, and the bookmark's ribbon. Both move by `--pull`. */
export function PullView({ pull, bookmarked }: { readonly pull: PullGesture; readonly bookmarked: boolean }) {
  const { tr } = useViewContext();
  const isPulled = useSelected(pull, () => pull.distance > 0);
  const isArmed = useSelected(pull, () => pull.isArmed);
  const savingTarget = useSelected(pull, () => pull.savingTarget);
  const hangs = bookmarked || savingTarget === true;

  const gesture = isArmed ? tr('↑ 松手', '↑ Release to ') : tr('↓ 下拉', '↓ Pull down to ');
  const effect = bookmarked ? tr('移除书签', 'remove bookmark') : tr('添加书签', 'add bookmark');
  return (
    <>
      {isPulled && (
        <div className={styles.strip} data-testid="reader-pull-strip">
          {savingTarget === undefined ? gesture + effect : tr('正在保存书签', 'Saving bookmark…')}
        </div>
      )}
      {(isPulled || hangs) && (
        <svg
          className={styles.ribbon}
          viewBox="0 0 17 54"
          role="img"
          aria-label={tr('书签', 'Bookmark')}
          data-hangs={hangs}
          data-filled={hangs || isArmed}
          data-testid="reader-bookmark-ribbon"
        >
          <path d="M1 0H16V53L8.5 47L1 53Z" />
        </svg>
      )}
    </>
  );
}
