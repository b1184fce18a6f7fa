import { useLayoutEffect, useMemo, useRef } from 'react';
import { preventFlingBesideTaps } from '../../../engine/reader/views/fingers/prevent_fling.ts';
import type { ReaderThemeColor } from '../../../engine/settings/reader_options.ts';
import { keyboardHeight } from '../../../platform/safe_area.ts';
import { useNotifier, useSelected } from '../../../ui/use_notifier.ts';
import { readerPanelProperties } from '../panels/reader_panel_style.ts';
import { useFocusReturn } from '../panels/use_focus_return.ts';
import type { ReaderPageState } from '../reader_page_state.ts';
import { ReaderAdaptiveLayout } from './adaptive_layout.ts';
import { AutoPageChrome } from './auto_page_chrome.tsx';
import { DictPackOffer } from './dict_pack_prompt_bar.tsx';
import { EdgeHandle } from './edge_handle.tsx';
import { KeyRow } from './key_row.tsx';
import { PanelHost } from './panel_host.tsx';
import { ReaderSheetSlot } from './panel_slot.tsx';
import type { ReaderBars } from './reader_bars.ts';
import styles from './reader_chrome.module.css';
import { TopBar } from './top_bar.tsx';
import { useHasLeft } from './use_has_left.ts';

export interface ReaderChromeProps {
  readonly screen: ReaderPageState;
  readonly theme: ReaderThemeColor;
}

/** All that lies around the text: the bars with their panel, or what stands in for them while they are away. */
export function ReaderChrome({ screen, theme }: ReaderChromeProps) {
  const bars = useNotifier(screen.bars);
  const autoPage = useNotifier(screen.autoPage);
  // A card makes everything here inert and takes the edge handle away; the dictionary's offer
  // decides for itself whether it shows.
  const hasCard = useSelected(screen.cards, () => screen.cards.card !== undefined);
  const bottom = useRef<HTMLDivElement>(null);
  // Watched on the bottom element alone, yet it also decides when the top bar's content goes. The
  // element with the ref stays mounted throughout, so its animations can be asked for.
  const isAway = useHasLeft(bottom, !bars.shown);
  const colors = useMemo(() => readerPanelProperties(theme), [theme]);
  useWindowLayout(bars);
  useFocusReturn(bars.panel);
  useFocusReturn(!isAway, 'chrome-toc');

  // Serves both a tap beside the panel and the panel's own wish to close. The bars go along,
  // except on the end page, where `setShown(false)` closes just the panel.
  const dismiss = () => bars.setShown(false);
  return (
    <div
      className={styles.chrome}
      style={{
        '--sidebar-width': `${bars.sidebarWidth}px`,
        '--panel-inset': `${bars.layout.panelInset(bars.showsSidebar)}px`,
      }}
      inert={hasCard}
    >
      {isAway && autoPage.isRunning && <AutoPageChrome screen={screen} theme={theme} />}
      {isAway && !autoPage.isRunning && !hasCard && <EdgeHandle bars={bars} engine={screen.engine} />}
      {isAway && !autoPage.isRunning && <DictPackOffer dictionary={screen.dictionary} />}
      <div className={styles.top} inert={!bars.showsTopBar}>
        {!isAway && <TopBar screen={screen} />}
      </div>
      {bars.blocksPage && (
        <div
          ref={preventFlingBesideTaps}
          className={styles.dismiss}
          data-testid="settings-panel-dismiss"
          onClick={dismiss}
        />
      )}
      <div
        ref={bottom}
        className={styles.bottom}
        style={colors}
        data-keys={bars.showsKeyRow}
        data-testid="reader-bottom-chrome"
        inert={!bars.shown}
      >
        {!isAway && (
          <ReaderSheetSlot opening={bars.opening} isSidebar={bars.showsSidebar} onDismiss={dismiss}>
            {(panel) => <PanelHost panel={panel} screen={screen} theme={theme} />}
          </ReaderSheetSlot>
        )}
        {!isAway && bars.showsKeyRow && <KeyRow bars={bars} contents={screen.contents} />}
      </div>
    </div>
  );
}

/**
 * Keeps the layout of `bars` in step with the window and the keyboard. A new keyboard height runs
 * the effect again, so `measure` does not go on with the old one.
 */
function useWindowLayout(bars: ReaderBars): void {
  const keyboard = useNotifier(keyboardHeight).value;
  useLayoutEffect(() => {
    const measure = () =>
      bars.setLayout(new ReaderAdaptiveLayout({ width: innerWidth, height: innerHeight }, keyboard));
    // `resize` tells only of changes, so the first size is taken here. In a layout effect this
    // comes before the browser paints, and replaces the 0 by 0 that `bars` starts with.
    measure();
    addEventListener('resize', measure);
    return () => removeEventListener('resize', measure);
  }, [bars, keyboard]);
}
