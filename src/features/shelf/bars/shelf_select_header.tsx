import { useNotifier } from '../../../ui/use_notifier.ts';
import { useBackHandler, useViewContext } from '../../../ui/view_context.ts';
import type { ShelfContents } from '../shelf_contents.ts';
import styles from './shelf_bars.module.css';

/** Shows while books are being selected, and stays in sight: a long press may begin that far down the page. */
export function ShelfSelectHeader({ contents }: { readonly contents: ShelfContents }) {
  const { tr } = useViewContext();
  const selection = useNotifier(contents.selection);
  const { count } = selection;
  const visible = contents.visibleBooks.length;
  useBackHandler(() => {
    selection.end();
    return true;
  });

  return (
    <header className={styles.selectHeader}>
      <button ref={takeLostFocus} type="button" data-testid="shelf-select-all" onClick={contents.toggleAll}>
        {visible > 0 && count >= visible ? tr('取消全选', 'Deselect all') : tr('全选', 'Select all')}
      </button>
      <div>
        <h1>{tr('选择书籍', 'Select books')}</h1>
        <p role="status" data-testid="shelf-selected-count">
          {tr(`已选择 ${count} 本书籍`, `${count} selected`)}
        </p>
      </div>
      <button type="button" data-testid="shelf-select-cancel" onClick={() => selection.end()}>
        {tr('取消', 'Cancel')}
      </button>
    </header>
  );
}

/** "Select" has left the page with the focus in it. */
function takeLostFocus(button: HTMLElement | null): void {
  if (document.activeElement === document.body) button?.focus({ preventScroll: true });
}
