/*
 * Draws the bar above the text and passes each tap on to the page state or to `showMoreSheet`. The
 * shelf button is a component of its own because it alone listens to the book's actions and the
 * library, so their news need not render the whole bar. It is there only for an open book that was
 * not imported.
 */
import { BookshelfIcon } from '../../../ui/controls/bookshelf_icon.tsx';
import { IconButton } from '../../../ui/controls/buttons.tsx';
import { useNotifier, useSelected } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { showMoreSheet } from '../more/more_sheet.tsx';
import type { ReaderPageState } from '../reader_page_state.ts';
import { panelNames } from './panel_names.ts';
import styles from './top_bar.module.css';

export function TopBar({ screen }: { readonly screen: ReaderPageState }) {
  // Kept whole as well, since `showMoreSheet` takes the context itself.
  const context = useViewContext();
  const { tr } = context;
  return (
    <header className={styles.bar} data-testid="chrome-top">
      <IconButton icon="back" tooltip={tr('返回', 'Back')} testId="chrome-back" onTap={screen.exit} />
      <div className={styles.space} />
      {screen.reading.book && !screen.reading.imported && <ShelfButton screen={screen} />}
      <IconButton
        icon="translate"
        tooltip={tr(...panelNames.translation)}
        testId="chrome-translation"
        onTap={() => screen.bars.openPanel('translation')}
      />
      <IconButton
        icon="more-vertical"
        tooltip={tr('更多设置', 'More settings')}
        testId="chrome-more"
        onTap={() => showMoreSheet(context, screen)}
      />
    </header>
  );
}

function ShelfButton({ screen }: { readonly screen: ReaderPageState }) {
  const { tr } = useViewContext();
  // While `isChangingShelf` is set the button has no `onTap`, so a second tap cannot start another
  // change on top of the first.
  const actions = useNotifier(screen.bookActions);
  // The value comes from the actions, but it is news of the library that has it read again.
  const onShelf = useSelected(screen.scope.library, () => actions.onShelf);
  return (
    <IconButton
      icon={<BookshelfIcon style={onShelf ? 'added' : 'add'} />}
      tooltip={onShelf ? tr('移出书架', 'Remove from bookshelf') : tr('加入书架', 'Add to bookshelf')}
      testId="reader-add-shelf"
      onTap={actions.isChangingShelf ? undefined : () => actions.toggleShelf()}
    />
  );
}
