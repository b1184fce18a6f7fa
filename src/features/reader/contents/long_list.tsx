import { type PointerEvent, type ReactNode, useEffect, useId, useRef, useState } from 'react';
import { clamp } from '../../../common/clamp.ts';
import { preventFling } from '../../../engine/reader/views/fingers/prevent_fling.ts';
import { Icon } from '../../../ui/controls/icons.tsx';
import { prefersReducedMotion } from '../../../ui/reduced_motion.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import styles from './long_list.module.css';

const thumbHeight = 36;
/** A list this near to its end counts as being there. */
const edge = 24;
const jumpDuration = 260;

type ListEnd = 'top' | 'bottom';

/** A list with a thumb to pull, and a button that leads to its other end. */
export function LongList({ testId, children }: { readonly testId: string; readonly children: ReactNode }) {
  const { tr } = useViewContext();
  const id = useId();
  const scroller = useRef<HTMLDivElement>(null);
  const thumb = useRef<HTMLDivElement>(null);
  const [jump, setJump] = useState<ListEnd>();
  /** Where on the thumb the finger holds it. */
  const grip = useRef(0);

  useEffect(() => {
    const [element, grabbed] = [scroller.current!, thumb.current!];
    // The thumb moves with every frame of a scroll, and so without React.
    const measure = () => {
      const [offset, extent] = [element.scrollTop, extentOf(element)];
      const share = extent > 0 ? clamp(offset / extent, 0, 1) : 0;
      grabbed.style.translate = `0 ${share * (element.clientHeight - thumbHeight)}px`;
      grabbed.ariaValueNow = `${Math.round(share * 100)}`;
      grabbed.hidden = extent <= 0;
      setJump(extent < edge ? undefined : extent - offset <= edge ? 'top' : 'bottom');
    };
    const observer = new ResizeObserver(measure);
    for (const part of [element, element.firstElementChild!]) observer.observe(part);
    element.addEventListener('scroll', measure, { passive: true });
    return () => {
      observer.disconnect();
      element.removeEventListener('scroll', measure);
    };
  }, []);

  useEffect(() => preventFling(thumb.current!, () => true), []);

  const takeThumb = ({ currentTarget, pointerId, clientY }: PointerEvent) => {
    currentTarget.setPointerCapture(pointerId);
    grip.current = clientY - currentTarget.getBoundingClientRect().top;
  };
  const pullThumb = ({ currentTarget, pointerId, clientY }: PointerEvent) => {
    if (!currentTarget.hasPointerCapture(pointerId)) return;
    const element = scroller.current!;
    const { top, height } = element.getBoundingClientRect();
    element.scrollTop = ((clientY - grip.current - top) / Math.max(height - thumbHeight, 1)) * extentOf(element);
  };

  return (
    <div className={styles.frame}>
      <div ref={scroller} id={id} className={styles.scroller} data-testid={testId}>
        <div role="list">{children}</div>
      </div>
      <div
        ref={thumb}
        className={styles.thumb}
        hidden
        role="scrollbar"
        aria-controls={id}
        data-own-drag
        onPointerDown={takeThumb}
        onPointerMove={pullThumb}
      />
      {jump && (
        <button
          type="button"
          className={styles.jump}
          data-testid={`toc-go-${jump}`}
          onClick={() => glide(scroller.current!, jump)}
        >
          <Icon name={jump === 'top' ? 'chevrons-up' : 'chevrons-down'} size={14} />
          {jump === 'top' ? tr('去顶部', 'Go to top') : tr('去底部', 'Go to bottom')}
        </button>
      )}
    </div>
  );
}

function extentOf(element: HTMLElement): number {
  return element.scrollHeight - element.clientHeight;
}

/** By hand: the browser's own takes the longer the further it goes, and misses an end that moves as rows are laid out. */
function glide(element: HTMLElement, to: ListEnd): void {
  const from = element.scrollTop;
  const began = performance.now();
  const isStill = prefersReducedMotion();
  const step = () => {
    const left = isStill ? 0 : Math.max(1 - (performance.now() - began) / jumpDuration, 0);
    const end = to === 'top' ? 0 : extentOf(element);
    element.scrollTop = end + (from - end) * left ** 3;
    if (left > 0) requestAnimationFrame(step);
  };
  step();
}
