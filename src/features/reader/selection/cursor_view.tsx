/*
 * Shows a word cursor on the page and turns keys, clicks and unseen buttons into cursor moves,
 * look-ups and selections. Focus drives it: focusing the cursor's element calls show() and
 * blurring it calls hide(), so entering and leaving are mere moves of the focus. An arrow goes
 * through moveOf to the WordCursor, and a plain move that fails there becomes a page turn. Enter
 * hands the point of the current stop to onTake or, while text is selected, goes on to a button of
 * the selection's menu.
 */
import { type KeyboardEvent, type RefObject, useCallback, useEffect, useId, useRef } from 'react';
import type { LanguageContext } from '../../../common/app_language.ts';
import { rectHeight, rectWidth } from '../../../common/geometry.ts';
import type { ReaderInteractionLayerProps } from '../../../engine/reader/views/reader_interaction.ts';
import { type KeyPress, useKeys } from '../../../engine/reader/views/use_keys.ts';
import { isInReach } from '../../../engine/reader/views/use_pointers.ts';
import unseenStyles from '../../../ui/controls/unseen.module.css';
import { UnseenButton } from '../../../ui/controls/unseen_button.tsx';
import { useOwned } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import styles from './cursor_view.module.css';
import type { TextSelection } from './text_selection.ts';
import { type CursorMove, WordCursor } from './word_cursor.ts';

/** The hint makes way for a cursor so near to the screen's lower edge. */
const hintRoom = 120;

interface CursorViewProps extends Pick<ReaderInteractionLayerProps, 'engine' | 'onTake'> {
  /** Around the text and the selection's menu. */
  readonly area: RefObject<HTMLElement | null>;
  /**
   * The same object that the finger gestures work on, so keys and fingers share one selection.
   */
  readonly text: TextSelection;
  /** Without it, words can be neither looked up nor selected. */
  readonly hasActions: boolean;
}

/** The word cursor, which shows while it has the focus. Tab leads to it, and so does Enter on the page. */
export function CursorView({ engine, area, text, hasActions, onTake }: CursorViewProps) {
  const context = useViewContext();
  const { tr } = context;
  const element = useRef<HTMLDivElement>(null);
  // Ties the hint to the cursor through aria-describedby, which may point to a paragraph that is
  // hidden.
  const hint = useId();
  const cursor = useOwned(() => new WordCursor(engine, text));
  const { stop } = cursor;

  // Without preventScroll the browser would scroll the focused element into view and could shift
  // the page.
  const enter = useCallback(() => element.current!.focus({ preventScroll: true }), []);
  // To what holds the focus while one only reads.
  const leave = useCallback(() => area.current!.closest<HTMLElement>('[tabindex]')?.focus(), [area]);
  useKeys(
    area,
    useCallback(({ key }: KeyPress) => key === 'Enter' && enter(), [enter]),
  );
  // Keeps what the last notification said, so that the focus is taken only on the change from
  // selecting to not selecting. Taking it at other notifications as well would pull it away from
  // wherever it has gone since.
  useEffect(() => {
    let wasSelecting = false;
    // At once: the card or sheet that the menu opens gives the focus back to where it finds it.
    cursor.addListener(() => {
      const hasEnded = wasSelecting && !cursor.isSelecting;
      wasSelecting = cursor.isSelecting;
      if (hasEnded) enter();
    });
  }, [cursor, enter]);
  // Only while the cursor shows does a pointer on the page send the focus away. The blur that
  // follows hides the cursor, and with isShown false the listener goes too.
  useEffect(() => {
    if (!cursor.isShown) return;
    const page = area.current!;
    const onDown = ({ target }: Event) => {
      if (isInReach(target as Element)) leave();
    };
    page.addEventListener('pointerdown', onDown);
    return () => page.removeEventListener('pointerdown', onDown);
  }, [area, cursor.isShown, leave]);

  /** The first step leads onto the page. */
  const go = (move: CursorMove) => {
    // Focusing has just run onFocus, so the next line asks the cursor itself. The `stop` of this
    // render may be older than that.
    enter();
    if (cursor.stop && !cursor.move(move)) void cursor.turn(move.step);
  };
  // The order of the branches matters: arrows come first, then Enter with a selection, and only
  // then Enter on a stop. Escape leaves only when nothing is selected; with a selection it passes
  // on unhandled.
  const onKeyDown = (event: KeyboardEvent) => {
    const { key, shiftKey, repeat } = event;
    const withControl = event.ctrlKey || event.metaKey;
    // Arrows with Alt, Ctrl or Meta belong to the browser or the system, such as Alt+Left for
    // going back. They give no move and end in the plain return below.
    const move = event.altKey || withControl ? undefined : moveOf(key, engine.book?.rtl ?? false);
    // Without actions, Shift+arrow falls through to the next branch and moves the cursor like a
    // plain arrow.
    if (move && shiftKey && hasActions) cursor.select(move);
    else if (move) {
      // A held key runs along the words but stops where no move is left. Turning the page takes a
      // fresh press, so that a long hold doesn't race through the book.
      if (!cursor.move(move) && !repeat) void cursor.turn(move.step);
    } else if (key === 'Enter' && text.selection)
      area.current!.querySelector<HTMLElement>('button:not([tabindex])')!.focus();
    else if (key === 'Enter' && stop && !repeat) {
      // Ctrl goes before Shift, and both before the link: Shift+Enter on a link takes its
      // sentence, Enter alone follows the 'link' case.
      onTake(stop.point, withControl ? 'paragraph' : shiftKey ? 'sentence' : stop.isLink ? 'link' : 'word');
    } else if (key === 'Escape' && !text.selection) leave();
    else return;
    // Reached only by keys that were used here. They must not scroll or reach handlers further out
    // as well, while others, such as Tab, keep their effect.
    event.preventDefault();
    event.stopPropagation();
  };

  // Without a stop there is no inline style. The element stays in place all the same, since it has
  // to be there to receive the focus.
  const box = stop?.box;
  return (
    <>
      <div
        ref={element}
        className={styles.cursor}
        style={box && { left: box.left, top: box.top, width: rectWidth(box), height: rectHeight(box) }}
        // Screen readers keep the arrows for themselves anywhere else.
        role="application"
        aria-label={tr('选词光标', 'Word cursor')}
        aria-describedby={hint}
        tabIndex={0}
        data-testid="word-cursor"
        onFocus={() => cursor.show()}
        onBlur={() => cursor.hide()}
        onKeyDown={onKeyDown}
        // A screen reader's double tap.
        onClick={() => (stop ? onTake(stop.point, stop.isLink ? 'link' : 'word') : enter())}
      >
        <span className={unseenStyles.unseen} aria-live="assertive" aria-atomic>
          <span lang={engine.book?.language}>{stop && (text.selection?.text ?? stop.text)}</span>
          {stop?.isLink && !text.selection && tr('，链接', ', link')}
        </span>
      </div>
      <UnseenButton label={tr('上一个词', 'Previous word')} onTap={() => go({ by: 'word', step: -1 })} />
      <UnseenButton label={tr('下一个词', 'Next word')} onTap={() => go({ by: 'word', step: 1 })} />
      <UnseenButton label={tr('下一行', 'Next line')} onTap={() => go({ by: 'line', step: 1 })} />
      <p
        id={hint}
        className={styles.hint}
        hidden={!cursor.isShown}
        data-top={box && box.bottom > innerHeight - hintRoom}
      >
        {hintsOf(context, hasActions, cursor.isSelecting).map((words) => (
          <span key={words}>{words} </span>
        ))}
      </p>
    </>
  );
}

/**
 * Left and right follow the direction of reading: ArrowLeft gives -1 in a left-to-right book and 1
 * in a right-to-left one. Up and down ignore it. Undefined means that the key is no move.
 */
function moveOf(key: string, rtl: boolean): CursorMove | undefined {
  if (key === 'ArrowUp' || key === 'ArrowDown') return { by: 'line', step: key === 'ArrowDown' ? 1 : -1 };
  if (key !== 'ArrowLeft' && key !== 'ArrowRight') return undefined;
  return { by: 'word', step: (key === 'ArrowLeft') === rtl ? 1 : -1 };
}

/**
 * The missing actions are looked at first, so no hint offers a selection that can't be made. The
 * texts also serve as React keys, so within one list they have to differ.
 */
function hintsOf({ tr }: LanguageContext, hasActions: boolean, isSelecting: boolean): string[] {
  const select = tr('Shift+方向键：选择', 'Shift+arrows: select');
  const leave = tr('Esc：退出', 'Esc: leave');
  if (!hasActions) return [tr('Enter：链接或菜单', 'Enter: link or menu'), leave];
  if (isSelecting) return [select, tr('Enter：菜单', 'Enter: menu'), leave];
  return [
    tr('Enter：单词', 'Enter: word'),
    tr('Shift+Enter：句子', 'Shift+Enter: sentence'),
    tr('Ctrl+Enter：段落', 'Ctrl+Enter: paragraph'),
    select,
    leave,
  ];
}
