import { type ReactNode, Suspense, useEffect, useLayoutEffect, useMemo, useRef } from 'react';
import { afterNextFrame } from '../platform/frame_clock.ts';
import type { Overlay } from '../ui/layers/overlay.ts';
import { useNotifier } from '../ui/use_notifier.ts';
import { BuriedContext, CoveredContext, RouteContext } from '../ui/view_context.ts';
import { DrawingFailures } from './drawing_failures.tsx';
import { FocusKeeper } from './focus_keeper.ts';
import { listenForTaps } from './history_depth.ts';
import type { HistoryNavigator, StackedRoute } from './navigator.ts';
import styles from './navigator_view.module.css';

/**
 * Draws the navigator's stack over its first page, the children, with the overlay on top.
 * `NavigatorContext` goes around it, and around everything outside the pages that opens some.
 */
export function NavigatorView({ navigator, children }: { navigator: HistoryNavigator; children: ReactNode }) {
  const { routes, blocker } = useNotifier(navigator);

  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.defaultPrevented || event.isComposing) return;
      if (navigator.escape()) event.preventDefault();
    };
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [navigator]);

  useEffect(() => {
    const onTap = ({ target }: Event) => {
      // The second half of a double tap lands on these, and nowhere else.
      if (target instanceof Element && target.closest(`:disabled, .${styles.shield}`)) return;
      navigator.attention++;
    };
    const listening = new AbortController();
    listenForTaps(window, onTap, listening.signal);
    return () => listening.abort();
  }, [navigator]);

  const pagesOver = (index: number) => routes.slice(index + 1).filter((route) => !route.over && !route.closing).length;
  return (
    <div className={styles.stack}>
      {routes.map((route, index) => (
        <RouteView
          key={route.id}
          route={route}
          top={route.isTop && !blocker}
          closing={route.closing}
          depth={pagesOver(index)}
        >
          {route.isFirst ? children : undefined}
        </RouteView>
      ))}
      {blocker && <div ref={holdFocus}>{blocker}</div>}
      <OverlayView overlay={navigator.overlay} />
      <TapShield top={blocker ?? navigator.top} />
    </div>
  );
}

const holdFocus = (frame: HTMLElement | null) => new FocusKeeper(frame!).hold();

interface RouteViewProps {
  readonly route: StackedRoute;
  readonly top: boolean;
  readonly closing: boolean;
  /** How many pages lie over it. */
  readonly depth: number;
  readonly children: ReactNode;
}

function RouteView({ route, top, closing, depth, children }: RouteViewProps) {
  const covered = depth > 0;
  const frame = useRef<HTMLElement>(null);
  const focus = useRef<FocusKeeper>(undefined);
  // Made once: what a page shows later it takes from its own state, not from new arguments.
  const content = useMemo(() => route.build?.(route), [route]);

  useEffect(() => {
    focus.current ??= new FocusKeeper(frame.current!);
    return top ? focus.current.hold() : undefined;
  }, [top]);

  const classes = [styles.route];
  if (!route.over) classes.push(styles.page);
  if (route.isFirst) classes.push(styles.first);
  if (closing) classes.push(styles.closing);
  if (covered) classes.push(styles.covered);
  return (
    <section
      ref={frame}
      className={classes.join(' ')}
      // Without a role, whatever has the focus is told with all that it holds.
      role="group"
      data-route={route.name}
      data-closing={closing}
      inert={!top}
      tabIndex={-1}
    >
      <RouteContext value={route}>
        <CoveredContext value={covered}>
          <BuriedContext value={depth > 1}>
            <DrawingFailures>
              <Suspense>{children ?? content}</Suspense>
            </DrawingFailures>
          </BuriedContext>
        </CoveredContext>
      </RouteContext>
    </section>
  );
}

function OverlayView({ overlay }: { overlay: Overlay }) {
  const { entries } = useNotifier(overlay);
  return (
    <div className={styles.overlay} role="status">
      {entries.map(({ id, content }) => (
        <div key={id}>{content}</div>
      ))}
    </div>
  );
}

/** For so long after its first frame, nobody can have aimed at what has come, or come to light, under the finger. */
const shieldDuration = 300;

/** Lies on the spot of the last tap when the top has just changed, and takes the second half of a double tap. */
function TapShield({ top }: { readonly top: unknown }) {
  const shield = useRef<HTMLDivElement>(null);
  const lastTap = useRef<string>(undefined);

  useEffect(() => {
    const note = ({ clientX, clientY }: PointerEvent) => (lastTap.current = `${clientX}px ${clientY}px`);
    window.addEventListener('pointerdown', note, true);
    // Else a finger that lifts after the shield has gone would still tap what lies there.
    const keep = (event: Event) => event.preventDefault();
    shield.current!.addEventListener('touchstart', keep, { passive: false });
    return () => window.removeEventListener('pointerdown', note, true);
  }, []);

  useLayoutEffect(() => {
    if (!lastTap.current) return;
    const { style } = shield.current!;
    style.translate = lastTap.current;
    style.display = 'block';
    const hide = () => (style.display = 'none');
    let timer: ReturnType<typeof setTimeout>;
    const forget = afterNextFrame(() => (timer = setTimeout(hide, shieldDuration)));
    return () => {
      forget();
      clearTimeout(timer);
    };
  }, [top]);

  return <div ref={shield} className={styles.shield} onMouseDown={(event) => event.preventDefault()} />;
}
