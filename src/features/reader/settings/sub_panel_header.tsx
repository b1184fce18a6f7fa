/*
 * Draws a header whose title stays centred between a back button and an optional control, and
 * measures whether the title fits there. The result is set as a data attribute on the row, from
 * which the style sheet can take the layout. Measuring happens before the first paint and again
 * whenever one of the observed parts changes size.
 */
import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { IconButton } from '../../../ui/controls/buttons.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import styles from './sub_panel_header.module.css';

/** The room that the back button takes on its side. */
const backWidth = 44;

export interface SubPanelHeaderProps {
  readonly title: string;
  readonly subtitle?: string;
  readonly trailing?: ReactNode;
  readonly onBack: () => void;
  /**
   * Becomes the test id of the back button; it isn't a React key.
   */
  readonly backKey?: string;
  readonly backTooltip?: string;
}

/** A centred title between the way back and a control; the title goes on a line of its own where it doesn't fit. */
export function SubPanelHeader(props: SubPanelHeaderProps) {
  const { title, subtitle, trailing, onBack, backKey = 'sub-panel-back', backTooltip } = props;
  const { tr } = useViewContext();
  const row = useRef<HTMLDivElement>(null);
  const [isStacked, setStacked] = useState(false);

  // A layout effect, so that the title doesn't first appear in one place and then jump to another.
  useLayoutEffect(() => {
    const element = row.current!;
    // Found by position: back button, title, control. The control's box is drawn even when it is
    // empty, so the third child exists; a new child in the row would shift these.
    const [, heading, control] = element.children;
    const measure = () => {
      // A centred title needs equal room on both sides, so the wider side counts twice. A title of
      // 200 beside a control of 80 needs 200 + 2 × 80 = 360 and is stacked in a row of 340.
      const side = Math.max(backWidth, control!.clientWidth);
      setStacked(heading!.clientWidth + 2 * side > element.clientWidth);
    };
    measure();
    // The effect runs only once, so it is the observer that catches a new title, another control
    // or a resized window.
    const observer = new ResizeObserver(measure);
    for (const part of [element, heading!, control!]) observer.observe(part);
    return () => observer.disconnect();
  }, []);

  return (
    <header className={styles.header}>
      <div ref={row} className={styles.row} data-stacked={isStacked}>
        <IconButton
          icon="chevron-down"
          size={26}
          tooltip={backTooltip ?? tr('返回', 'Back')}
          testId={backKey}
          onTap={onBack}
        />
        <h2 className={styles.title}>{title}</h2>
        <div className={styles.trailing}>{trailing}</div>
      </div>
      {subtitle && <p className={styles.subtitle}>{subtitle}</p>}
    </header>
  );
}
