import { type CSSProperties, type KeyboardEvent, type PointerEvent, type ReactNode, useEffect, useRef } from 'react';

const longPressDelay = 500;
const slop = 10;

export interface TappableProps {
  /** Without it the element is not a button. */
  readonly onTap?: (() => void) | undefined;
  /** A finger held still, a click with the second mouse button, the menu key, or Shift with Enter. */
  readonly onLongPress?: (() => void) | undefined;
  readonly label?: string | undefined;
  /** Whether it is chosen, where a tap chooses. */
  readonly pressed?: boolean | undefined;
  readonly className?: string | undefined;
  readonly style?: CSSProperties | undefined;
  readonly testId?: string | undefined;
  readonly children: ReactNode;
}

/** An area that acts on a tap and, unlike a button element, may hold buttons of its own. */
export function Tappable({ onTap, onLongPress, label, pressed, className, style, testId, children }: TappableProps) {
  const press = useRef<{ x: number; y: number; timer: ReturnType<typeof setTimeout> }>(undefined);
  const wasLong = useRef(false);

  const cancel = () => {
    clearTimeout(press.current?.timer);
    press.current = undefined;
  };
  useEffect(() => () => clearTimeout(press.current?.timer), []);

  if (!onTap && !onLongPress) {
    return (
      <div className={className} style={style} data-testid={testId} aria-label={label}>
        {children}
      </div>
    );
  }

  const longPress = () => {
    cancel();
    wasLong.current = true;
    onLongPress?.();
  };
  const onPointerDown = ({ clientX: x, clientY: y, pointerType }: PointerEvent) => {
    cancel();
    wasLong.current = false;
    if (!onLongPress || pointerType === 'mouse') return;
    const hold = () => {
      swallowClick();
      longPress();
    };
    press.current = { x, y, timer: setTimeout(hold, longPressDelay) };
  };
  const onPointerMove = ({ clientX, clientY }: PointerEvent) => {
    const start = press.current;
    if (start && Math.hypot(clientX - start.x, clientY - start.y) > slop) cancel();
  };

  return (
    <div
      className={className}
      style={{ cursor: 'pointer', touchAction: 'manipulation', WebkitTouchCallout: 'none', ...style }}
      data-testid={testId}
      role="button"
      tabIndex={0}
      aria-label={label}
      aria-pressed={pressed}
      onClick={(event) => {
        const target = (event.target as Element).closest('button, a, input, [role=button]');
        if (target === event.currentTarget) onTap?.();
      }}
      onKeyDown={(event: KeyboardEvent<HTMLElement>) => {
        wasLong.current = false;
        if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return;
        event.preventDefault();
        // Not every keyboard has a menu key.
        if (event.shiftKey && onLongPress) onLongPress();
        else event.currentTarget.click();
      }}
      onPointerDown={onPointerDown}
      onPointerMove={onPointerMove}
      onPointerUp={cancel}
      onPointerCancel={cancel}
      onContextMenu={(event) => {
        if (!onLongPress) return;
        event.preventDefault();
        // Some phones send this for the same long press.
        if (!wasLong.current) longPress();
      }}
    >
      {children}
    </div>
  );
}

/** The finger that has opened a dialog lifts over it, which some browsers take for a tap there. */
function swallowClick(): void {
  const stop = (event: Event) => event.stopPropagation();
  const options = { capture: true, once: true };
  addEventListener('click', stop, options);
  const forget = () => setTimeout(() => removeEventListener('click', stop, options), 100);
  for (const end of ['pointerup', 'pointercancel']) addEventListener(end, forget, options);
}
