import { createContext, type ReactNode, type RefObject, use, useEffect, useRef } from 'react';
import { type Color, cssColor } from '../../common/color.ts';
import { entrance } from '../entrance.ts';
import { useViewContext, type ViewContext } from '../view_context.ts';
import { type LayerOpener, pushLayer } from './layer_opener.tsx';
import { PanelDragHandle, PanelDragViewport } from './panel_drag.tsx';
import styles from './panel_sheet.module.css';
import { followFinger } from './sheet_drag.ts';

const exitDuration = 280;
const minExtent = 64;

export interface PanelSheetOptions {
  readonly key?: string;
  /** What screen readers call it. */
  readonly label?: string;
  /** Absent: the page background. The palette's surface, by its name, follows a change of theme. */
  readonly background?: Color | 'surface';
  /** A bar to drag at the top, where the content brings none. */
  readonly handle?: boolean;
  /** The page below is not darkened. */
  readonly clearBarrier?: boolean;
  /** The greatest height, as a part of the screen's below the status bar. */
  readonly maxExtent?: number;
  /** Heights at which the sheet rests, as rising parts of the screen's; absent: as high as its content. */
  readonly extents?: readonly number[];
  readonly initialExtent?: number;
  /** It has left the screen, a moment after its promise resolved. */
  readonly onGone?: () => void;
}

/** Gives the sheet's content; the scroller is the element that scrolls it. `context.route.close(result)` closes. */
export type PanelSheetBuilder = (context: ViewContext, scroller: RefObject<HTMLDivElement | null>) => ReactNode;

/** Slides a panel up from the bottom; resolves when it has been closed, with its result if it gave one. */
export function showVunaPanelSheet<R = void>(
  context: LayerOpener,
  build: PanelSheetBuilder,
  options: PanelSheetOptions = {},
): Promise<R | undefined> {
  return pushLayer<R>(context, options.key ?? 'sheet', exitDuration, <PanelSheet build={build} options={options} />);
}

const HoldsContext = createContext<RefObject<Set<object>> | undefined>(undefined);

/** While it holds, a slip doesn't close the sheet: a tap beside it only takes the focus away, a drag springs back. */
export function useSheetHold(holds: boolean): void {
  const all = use(HoldsContext);
  useEffect(() => {
    if (!holds) return;
    const [hold, held] = [{}, all?.current];
    held?.add(hold);
    return () => void held?.delete(hold);
  }, [all, holds]);
}

function PanelSheet({ build, options }: { readonly build: PanelSheetBuilder; readonly options: PanelSheetOptions }) {
  const { extents, initialExtent, maxExtent = 1, background, onGone } = options;
  const context = useViewContext();
  const sheet = useRef<HTMLDivElement>(null);
  const barrier = useRef<HTMLDivElement>(null);
  const scroller = useRef<HTMLDivElement>(null);
  const holds = useRef(new Set<object>());
  const extent = initialExtent ?? extents?.[0];

  useEffect(() => {
    const element = sheet.current!;
    return followFinger({
      sheet: element,
      barrier: barrier.current!,
      stops() {
        const room = element.parentElement!.clientHeight;
        return extents?.map((part) => part * room) ?? [element.offsetHeight];
      },
      // At once, in the same frame in which the sheet stops being held.
      rest(index) {
        if (extents) element.style.setProperty('--height', `${extents[index]! * 100}%`);
      },
      stays: () => holds.current.size > 0,
      close: () => context.route.close(),
    });
  }, [context, extents]);
  useEffect(() => onGone, [onGone]);

  const tapBeside = () => {
    if (holds.current.size === 0) context.route.close();
    else sheet.current!.closest<HTMLElement>('[data-route]')?.focus();
  };

  return (
    <div className={styles.layer}>
      <div
        ref={barrier}
        className={options.clearBarrier ? `${styles.barrier} ${styles.clear}` : styles.barrier}
        data-testid="sheet-barrier"
        onClick={tapBeside}
      />
      <div className={styles.room}>
        <div
          ref={sheet}
          className={styles.sheet}
          role="dialog"
          aria-modal="true"
          aria-label={options.label}
          {...entrance}
          data-testid={options.key}
          style={{
            '--height': extent === undefined ? undefined : `${extent * 100}%`,
            maxHeight: `${maxExtent * 100}%`,
            background: typeof background === 'number' ? cssColor(background) : background && 'var(--surface)',
          }}
        >
          {options.handle && (
            <div className={styles.handle}>
              <PanelDragHandle />
            </div>
          )}
          <PanelDragViewport minExtent={minExtent}>
            <div ref={scroller} className={styles.body}>
              <HoldsContext value={holds}>{build(context, scroller)}</HoldsContext>
            </div>
          </PanelDragViewport>
        </div>
      </div>
    </div>
  );
}
