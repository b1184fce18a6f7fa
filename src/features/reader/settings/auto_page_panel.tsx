/*
 * Puts the choices for automatic paging on a sheet and writes each choice straight into the shared
 * reader settings. Nothing is kept in the panel itself: a press or a drag calls the controller's
 * change, the controller notifies the panel, and the panel draws itself again from the new
 * settings. The speed track has no subscription of its own and relies on being drawn again with
 * the panel around it. Closing the sheet and stopping automatic paging are separate acts, and only
 * the button at the bottom does both.
 */
import { clamp } from '../../../common/clamp.ts';
import { cssColor } from '../../../common/color.ts';
import { autoPageDirections, autoPageGuideColors, optionNames } from '../../../engine/settings/reader_options.ts';
import type { ReaderSettingsController } from '../../../engine/settings/reader_settings_controller.ts';
import { showVunaPanelSheet } from '../../../ui/layers/panel_sheet.tsx';
import { useNotifier } from '../../../ui/use_notifier.ts';
import { useViewContext, type ViewContext } from '../../../ui/view_context.ts';
import { autoPageLabel } from '../panels/auto_page_label.ts';
import { ReaderInlinePanelSurface } from '../panels/inline_panel_surface.tsx';
import { ReaderPanelStyle } from '../panels/reader_panel_style.ts';
import { useSidewaysDrag } from '../panels/use_sideways_drag.ts';
import styles from './auto_page_panel.module.css';
import { autoPageSpeedStops, nearestAutoPageSpeedStop } from './auto_page_speed.ts';
import { SubPanelHeader } from './sub_panel_header.tsx';

interface AutoPagePanelProps {
  /**
   * The panel reads and changes this controller directly, so a choice takes effect without a
   * confirming step.
   */
  readonly settings: ReaderSettingsController;
  /**
   * Runs only from the stop button. The back button in the header closes the sheet without calling
   * it.
   */
  readonly onStop: () => void;
}

/** Speed, direction and guide of automatic paging, over a page that stays in sight. */
export function showAutoPagePanel(context: ViewContext, props: AutoPagePanelProps): void {
  // Label and background are worked out once, when the sheet is opened. The surface inside the
  // panel takes its colour from the live settings instead. The result of showing the sheet is
  // dropped, so callers can't wait for it to close.
  void showVunaPanelSheet(context, () => <AutoPagePanel {...props} />, {
    label: context.tr('自动翻页', 'Auto-turn'),
    background: ReaderPanelStyle.surface(props.settings.settings.themeColor),
    clearBarrier: true,
  });
}

function AutoPagePanel({ settings: controller, onStop }: AutoPagePanelProps) {
  const context = useViewContext();
  const { tr } = context;
  // This subscription redraws the whole panel after a change, including the speed track, which
  // reads the controller without subscribing.
  const { settings } = useNotifier(controller);
  const directionLabel = tr('翻页方式', 'Page turning');
  const guideLabel = tr('划线导读', 'Underline guide');
  return (
    <ReaderInlinePanelSurface themeColor={settings.themeColor} className={styles.panel} testId="auto-page-panel">
      <SubPanelHeader
        title={tr('自动翻页', 'Auto-turn')}
        backKey="auto-page-collapse"
        backTooltip={tr('收起', 'Close')}
        onBack={() => context.route.close()}
      />
      <div className={styles.body}>
        <SpeedTrack controller={controller} />
        <div className={styles.row} role="group" aria-label={directionLabel}>
          {directionLabel}
          <div className={styles.segments} data-testid="auto-page-direction">
            {optionNames(autoPageDirections).map((direction) => (
              <button
                key={direction}
                type="button"
                aria-pressed={direction === settings.autoPageDirection}
                data-testid={`auto-dir-${direction}`}
                onClick={() => controller.change({ autoPageDirection: direction })}
              >
                {tr(...autoPageDirections[direction])}
              </button>
            ))}
          </div>
        </div>
        <div className={styles.row} role="group" aria-label={guideLabel}>
          {guideLabel}
          <div className={styles.dots}>
            {optionNames(autoPageGuideColors).map((guide) => {
              // An option without a colour is the one that draws no guide. It gets its own class
              // and shows its name as text, while the others are plain coloured dots named only by
              // their aria-label.
              const { color, label: names } = autoPageGuideColors[guide];
              const label = tr(...names);
              return (
                <button
                  key={guide}
                  type="button"
                  className={color === undefined ? styles.noGuide : undefined}
                  style={{ backgroundColor: color === undefined ? undefined : cssColor(color) }}
                  aria-label={label}
                  aria-pressed={guide === settings.autoPageGuideColor}
                  data-testid={`auto-guide-${guide}`}
                  onClick={() => controller.change({ autoPageGuideColor: guide })}
                >
                  {color === undefined && label}
                </button>
              );
            })}
          </div>
        </div>
        <button
          type="button"
          className={styles.stop}
          data-testid="auto-page-close"
          onClick={() => {
            // The route is closed first, so the sheet is already on its way out when the caller's
            // stop code runs.
            context.route.close();
            onStop();
          }}
        >
          {autoPageLabel(context, true)}
        </button>
      </div>
    </ReaderInlinePanelSurface>
  );
}

/**
 * Offers the speeds as buttons for clicks and keys, and takes a sideways drag over the whole row
 * as well. Both ways end in the same change of autoPageSpeed.
 */
function SpeedTrack({ controller }: { readonly controller: ReaderSettingsController }) {
  const context = useViewContext();
  const { tr } = context;
  // A stored speed may lie between the stops, and then the nearest one is shown as pressed: 1.25
  // shows as 1. The stored value itself stays as it is until the reader picks a stop.
  const selected = nearestAutoPageSpeedStop(controller.settings.autoPageSpeed);
  const handlers = useSidewaysDrag({
    // One sweep can change the speed several times, so the controller is asked to hold storing
    // meanwhile.
    whileDragged: () => controller.holdStoring(),
    onMove({ x, width }) {
      const { length } = autoPageSpeedStops;
      // The row is split into equal parts, one for each stop. With five stops and a width of 300,
      // x = 130 gives floor(2.17) = 2, the stop 1.5. At x = 300 the result is 5 and is clamped to
      // 4, and a drag past the left edge gives a negative number and is clamped to 0, so the
      // lookup always finds a stop.
      const { speed } = autoPageSpeedStops[clamp(Math.floor((x / width) * length), 0, length - 1)]!;
      // Moves within one part change nothing. The comparison is with the stored speed, not the
      // stop shown as pressed, so a drag on stop 1 still turns a stored 1.25 into 1.
      if (speed !== controller.settings.autoPageSpeed) controller.change({ autoPageSpeed: speed });
    },
  });
  return (
    <div
      className={`${styles.segments} ${styles.speeds}`}
      role="group"
      aria-label={tr('速度', 'Speed')}
      data-testid="auto-page-speed"
      {...handlers}
    >
      {autoPageSpeedStops.map(({ speed, label, english }) => (
        <button
          key={speed}
          type="button"
          aria-label={tr(label, english)}
          aria-pressed={speed === selected}
          data-testid={`auto-speed-${label}`}
          onClick={() => controller.change({ autoPageSpeed: speed })}
        >
          {label}
        </button>
      ))}
    </div>
  );
}
