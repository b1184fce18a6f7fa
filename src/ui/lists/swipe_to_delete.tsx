import { type KeyboardEvent, type PointerEvent, type ReactNode, useRef, useState } from 'react';
import { Icon } from '../controls/icons.tsx';
import keysOnly from '../controls/keys_only.module.css';
import styles from './swipe_to_delete.module.css';

const slop = 8;
/** The part of its width from which a row that is let go asks. */
const threshold = 0.4;
/** Pixels a millisecond from which a shorter swipe does. */
const throwSpeed = 0.7;
/** Milliseconds after which a finger that no longer moves throws nothing. */
const restingTime = 80;
const collapseDuration = 300;

interface Swipe {
  readonly pointerId: number;
  readonly startX: number;
  readonly startY: number;
  readonly x: number;
  readonly time: number;
  readonly speed: number;
}

export interface SwipeToDeleteProps {
  /** Names the button that stands in for the swipe: "Delete …". */
  readonly label: string;
  readonly confirm: () => Promise<boolean>;
  /** Called after every yes, also when the row has left the list meanwhile. */
  readonly onDelete: () => unknown;
  readonly testId?: string;
  readonly children: ReactNode;
}

/** A card that asks to be deleted when it is swiped to the left; keyboards and screen readers find a button. */
export function SwipeToDelete({ label, confirm, onDelete, testId, children }: SwipeToDeleteProps) {
  const swipe = useRef<Swipe>(undefined);
  const [phase, setPhase] = useState<'resting' | 'dragged' | 'asking' | 'leaving'>('resting');
  const [shift, setShift] = useState(0);

  const ask = async () => {
    if (phase === 'asking' || phase === 'leaving') return;
    setPhase('asking');
    if (await confirm()) {
      setPhase('leaving');
      await new Promise((resolve) => setTimeout(resolve, collapseDuration));
      await onDelete();
    }
    setPhase('resting');
  };

  const onPointerDown = ({ pointerId, clientX: x, clientY: y, timeStamp: time, button }: PointerEvent) => {
    if (phase === 'resting' && button === 0) swipe.current = { pointerId, startX: x, startY: y, x, time, speed: 0 };
  };
  const onPointerMove = ({
    pointerId,
    clientX: x,
    clientY: y,
    timeStamp: time,
    buttons,
    currentTarget,
  }: PointerEvent) => {
    const last = swipe.current;
    if (last?.pointerId !== pointerId || buttons === 0) return;
    if (time > last.time) swipe.current = { ...last, x, time, speed: (last.x - x) / (time - last.time) };
    if (phase === 'resting' && last.startX - x < Math.max(slop, Math.abs(y - last.startY))) return;
    currentTarget.setPointerCapture(pointerId);
    setPhase('dragged');
    setShift(Math.max(last.startX - x, 0));
  };
  const onPointerEnd = ({ pointerId, type, timeStamp: time, currentTarget }: PointerEvent) => {
    const last = swipe.current;
    if (last?.pointerId !== pointerId) return;
    swipe.current = undefined;
    if (phase !== 'dragged') return;
    const thrown = time - last.time < restingTime && last.speed > throwSpeed;
    const far = last.startX - last.x > threshold * currentTarget.clientWidth;
    if (type === 'pointerup' && (thrown || far)) void ask();
    else setPhase('resting');
  };
  const onKeyDown = ({ key }: KeyboardEvent) => {
    if (key === 'Delete' || key === 'Backspace') void ask();
  };

  return (
    <div
      className={styles.place}
      style={{ '--shift': `${shift}px` }}
      tabIndex={-1}
      data-phase={phase}
      data-testid={testId}
      {...{ onPointerDown, onPointerMove, onKeyDown }}
      onPointerUp={onPointerEnd}
      onPointerCancel={onPointerEnd}
    >
      <div className={styles.card}>
        {phase !== 'resting' && (
          <span className={styles.behind}>
            <Icon name="trash" />
          </span>
        )}
        <div className={styles.row}>{children}</div>
        <button
          type="button"
          className={`${keysOnly.button} ${styles.button}`}
          aria-label={label}
          aria-keyshortcuts="Delete"
          onClick={ask}
        >
          <Icon name="trash" size={20} />
        </button>
      </div>
    </div>
  );
}
