/*
 * Turns a downward pull at the top of a scroller into a call of `onRefresh`. Touch listeners keep
 * the gesture in variables of the effect and copy its distance into state, from which the mark
 * gets its height. A release far enough down and the button run the same `refresh`, and while that
 * is pending neither starts another.
 */
import { type ReactNode, type RefObject, useEffect, useEffectEvent, useState } from 'react';
import { debugLog, describeError } from '../../common/debug_log.ts';
import type { Offset } from '../../common/geometry.ts';
import { Spinner } from '../controls/buttons.tsx';
import keysOnly from '../controls/keys_only.module.css';
import { isScrolled } from '../layers/sheet_drag.ts';
import { useViewContext } from '../view_context.ts';
import styles from './pull_to_refresh.module.css';

/**
 * Compared with the halved distance: the finger has to travel 128 pixels, as 128 * 0.5 = 64.
 */
const triggerAt = 64;
/** The content follows at half the finger's speed, to feel like a spring. */
const resistance = 0.5;

const fingerOf = ({ touches }: TouchEvent): Offset => ({ x: touches[0]!.clientX, y: touches[0]!.clientY });

export interface PullToRefreshProps {
  readonly scroller: RefObject<HTMLElement | null>;
  readonly onRefresh: () => Promise<void>;
  readonly children: ReactNode;
}

/** Refreshes when its content is pulled down; keyboards and screen readers find a button. */
export function PullToRefresh({ scroller, onRefresh, children }: PullToRefreshProps) {
  const { tr } = useViewContext();
  const [pulled, setPulled] = useState(0);
  const [refreshing, setRefreshing] = useState(false);

  const refresh = async () => {
    if (refreshing) return;
    setRefreshing(true);
    try {
      await onRefresh();
    } catch (error) {
      // Caught, so that the mark goes away after a failure too; neither caller waits for the
      // promise or handles its rejection.
      debugLog(`A refresh failed: ${describeError(error)}`);
    }
    setRefreshing(false);
  };
  // Lets the listeners, attached once for a scroller, see the latest `refreshing` and `onRefresh`
  // without being attached anew in the middle of a pull.
  const onPulled = useEffectEvent(refresh);
  const isRefreshing = useEffectEvent(() => refreshing);

  useEffect(() => {
    const element = scroller.current;
    if (!element) return;
    let start: Offset | undefined;
    let distance = 0;

    const onStart = (event: TouchEvent) => {
      // Also a column that scrolls by itself must be at its top.
      const atTop = element.scrollTop <= 0 && !isScrolled(event.target, element);
      // A second finger drops the pull as well: with the distance back at 0, its release refreshes
      // nothing.
      start = !isRefreshing() && event.touches.length === 1 && atTop ? fingerOf(event) : undefined;
      distance = 0;
    };
    const onMove = (event: TouchEvent) => {
      if (!start) return;
      const { x, y } = fingerOf(event);
      const moved = y - start.y;
      // The first movement decides: a swipe to the side sinks a little too.
      if (distance === 0 && (moved <= Math.abs(x - start.x) || !event.cancelable)) {
        start = undefined;
        return;
      }
      event.preventDefault();
      // Never back to 0, which would reopen the decision above: a finger 20 pixels over its start
      // gives 1, not -10.
      distance = Math.max(1, moved * resistance);
      setPulled(distance);
    };
    const onCancel = () => {
      start = undefined;
      distance = 0;
      setPulled(0);
    };
    const onEnd = () => {
      // Must come before the reset, which clears the distance.
      if (distance >= triggerAt) void onPulled();
      onCancel();
    };

    element.addEventListener('touchstart', onStart, { passive: true });
    element.addEventListener('touchmove', onMove, { passive: false });
    element.addEventListener('touchend', onEnd);
    element.addEventListener('touchcancel', onCancel);
    return () => {
      element.removeEventListener('touchstart', onStart);
      element.removeEventListener('touchmove', onMove);
      element.removeEventListener('touchend', onEnd);
      element.removeEventListener('touchcancel', onCancel);
    };
  }, [scroller]);

  // The mark stays 48 pixels high during a refresh; a pull stretches it to 96 at most.
  const offset = refreshing ? triggerAt * 0.75 : Math.min(pulled, triggerAt * 1.5);
  return (
    <>
      <div className={styles.keys}>
        <button type="button" className={keysOnly.button} aria-busy={refreshing} onClick={refresh}>
          {tr('刷新', 'Refresh')}
        </button>
      </div>
      <div
        className={styles.mark}
        data-pulling={pulled > 0}
        data-refreshing={refreshing}
        style={{ height: offset, opacity: Math.min(1, offset / triggerAt) }}
      >
        <Spinner size={22} />
      </div>
      {children}
    </>
  );
}
