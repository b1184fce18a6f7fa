import { useLayoutEffect, useRef } from 'react';
import type { ValueNotifier } from '../../../common/change_notifier.ts';
import { clamp } from '../../../common/clamp.ts';
import { cssColor } from '../../../common/color.ts';
import { marginVertical } from '../../../engine/settings/reader_options.ts';
import { Icon } from '../../../ui/controls/icons.tsx';
import { useSelected } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { ReaderPanelStyle } from '../panels/reader_panel_style.ts';
import { showAutoPagePanel } from '../settings/auto_page_panel.tsx';
import styles from './auto_page_chrome.module.css';
import type { ReaderChromeProps } from './reader_chrome.tsx';

/** While pages turn by themselves: how near the next turn is, and the way to the settings. */
export function AutoPageChrome({ screen, theme }: ReaderChromeProps) {
  const context = useViewContext();
  const { tr } = context;
  const { readerSettings } = screen.scope;
  const margin = useSelected(readerSettings, () => marginVertical(readerSettings.settings.marginPreset));
  const isFlowing = useSelected(screen.engine.pageVersion, () => screen.engine.isFlowing);
  return (
    <>
      <ProgressStrip progress={screen.engine.autoPageProgress} color={cssColor(ReaderPanelStyle.accent(theme))} />
      <button
        type="button"
        className={styles.chip}
        style={{ '--page-margin': `${margin}px` }}
        data-flowing={isFlowing}
        data-page-keys
        data-testid="auto-page-fab"
        onClick={() => showAutoPagePanel(context, { settings: readerSettings, onStop: () => screen.autoPage.stop() })}
      >
        <Icon name="sync" size={14} />
        {tr('自动翻页设置', 'Auto-turn settings')}
      </button>
    </>
  );
}

/** Moves with every frame, and so without React. */
function ProgressStrip({ progress, color }: { readonly progress: ValueNotifier<number>; readonly color: string }) {
  const fill = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const show = () => (fill.current!.style.scale = `${clamp(progress.value, 0, 1)} 1`);
    show();
    progress.addListener(show);
    return () => progress.removeListener(show);
  }, [progress]);
  return (
    <div className={styles.strip} style={{ color }} data-testid="auto-page-progress">
      <div ref={fill} className={styles.fill} />
    </div>
  );
}
