import type { KeyboardEvent } from 'react';
import { rectHeight, rectWidth } from '../../../common/geometry.ts';
import type { ReaderSelection } from '../../../engine/reader/text/hit_tester.ts';
import type { ReaderSelectionAction } from '../../../engine/settings/reader_options.ts';
import { safeAreaInsets } from '../../../platform/safe_area.ts';
import { Icon, type IconName } from '../../../ui/controls/icons.tsx';
import { useBackHandler, useViewContext } from '../../../ui/view_context.ts';
import { menuTop } from './menu_top.ts';
import styles from './selection_view.module.css';
import type { SelectionEnd, TextSelection } from './text_selection.ts';

const ends: readonly SelectionEnd[] = ['start', 'end'];

interface SelectionViewProps {
  readonly text: TextSelection;
  readonly selection: ReaderSelection;
  readonly onAction: (action: ReaderSelectionAction) => void;
}

/** The selected lines with their two handles and the menu. Takes every touch of the page. */
export function SelectionView({ text, selection: { rects }, onAction }: SelectionViewProps) {
  const { tr } = useViewContext();
  const insets = safeAreaInsets.value;
  useBackHandler(() => {
    text.clear();
    return true;
  });

  const button = (action: ReaderSelectionAction, icon: IconName, label: string) => (
    <button type="button" data-testid={`selection-${action}`} onClick={() => onAction(action)}>
      <Icon name={icon} size={23} />
      {label}
    </button>
  );
  return (
    <div className={styles.selection}>
      {/* Not when the finger lifts: the page would count the same tap. */}
      <div className={styles.lines} data-testid="selection-lines" onClick={text.clear}>
        {rects.map((box, i) => (
          <span key={i} style={{ left: box.left, top: box.top, width: rectWidth(box), height: rectHeight(box) }} />
        ))}
      </div>
      <div
        className={styles.menu}
        style={{ top: menuTop(rects, insets.top, innerHeight - insets.bottom) }}
        role="group"
        aria-label={tr('所选文字', 'Selected text')}
        data-testid="selection-menu"
        onKeyDown={moveInMenu}
      >
        {button('copy', 'copy', tr('复制', 'Copy'))}
        {button('excerpt', 'quote', tr('摘录', 'Excerpt'))}
        {button('note', 'notes', tr('写笔记', 'Add note'))}
        {button('translate', 'translate', tr('翻译', 'Translate'))}
        {button('readAloud', 'speaker', tr('朗读', 'Read aloud'))}
      </div>
      {/* Over the menu, should a small window leave no room beside it. */}
      {ends.map((end) => {
        const { anchor, side } = text.handle(end);
        return (
          <div
            key={end}
            className={styles.handle}
            style={{ left: anchor.x, top: anchor.y }}
            data-end={end}
            data-side={side}
            data-testid={`selection-${end}-handle`}
          >
            <span data-testid={`selection-${end}-grip`} />
          </div>
        );
      })}
    </div>
  );
}

/** The page must not hear these arrows: it would turn, and the selection go with it. */
function moveInMenu(event: KeyboardEvent): void {
  if (!event.key.startsWith('Arrow')) return;
  event.stopPropagation();
  const { previousElementSibling, nextElementSibling } = event.target as Element;
  const neighbour = event.key === 'ArrowLeft' || event.key === 'ArrowUp' ? previousElementSibling : nextElementSibling;
  (neighbour as HTMLElement | null)?.focus();
}

/** The handle that an element is part of. */
export function handleAt(target: Element): SelectionEnd | undefined {
  return ends.find((end) => target.closest(`[data-end="${end}"]`));
}
