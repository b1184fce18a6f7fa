/*
 * Lets the reader set brightness, page colour and background, and writes each of them to the
 * reader settings controller. The panel redraws from the controller's notifications and keeps only
 * one value of its own, the brightness reported by the system, as a stand-by for when the settings
 * hold none. A new page colour takes a second path too: after the controller has it, the app's
 * appearance settings are told, if the app scope can be found.
 */
import { useEffect, useState } from 'react';
import { AppScope } from '../../../app/app_scope.ts';
import { cssColor } from '../../../common/color.ts';
import { logFailure } from '../../../common/debug_log.ts';
import { AppearanceSync } from '../../../data/settings/appearance_sync.ts';
import { ReaderBackgroundPreview } from '../../../engine/paint/reader_background_preview.tsx';
import {
  optionNames,
  readerBackgrounds,
  type ReaderThemeColor,
  readerThemeColors,
} from '../../../engine/settings/reader_options.ts';
import type { ReaderSettingsController } from '../../../engine/settings/reader_settings_controller.ts';
import type { ScreenBrightnessService } from '../../../platform/brightness.ts';
import { Icon } from '../../../ui/controls/icons.tsx';
import { useNotifier } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { PillSlider } from '../panels/pill_slider.tsx';
import { ReaderPanelStyle } from '../panels/reader_panel_style.ts';
import styles from './brightness_panel.module.css';

/**
 * Handles the two promises that nobody waits for here: the question for the system's brightness
 * and the syncing of the appearance.
 */
const logRefusal = logFailure('Brightness panel');

export interface BrightnessPanelProps {
  readonly settings: ReaderSettingsController;
  /**
   * Only asked for the current brightness. The slider writes to the settings and never to this
   * service.
   */
  readonly brightnessService: ScreenBrightnessService;
}

/** Light, the colour of the pages and their background. The screen applies the light that is set here. */
export function BrightnessPanel({ settings: controller, brightnessService }: BrightnessPanelProps) {
  const context = useViewContext();
  const { tr } = context;
  const { settings } = useNotifier(controller);
  // The slider stands in the middle until the service answers, and stays there if it refuses and
  // the settings hold no brightness.
  const [ofSystem, setOfSystem] = useState(0.5);
  useEffect(() => {
    // The answer goes into local state and not into the settings, so merely opening the panel
    // doesn't fix a brightness for the reader.
    brightnessService.current().then(setOfSystem, logRefusal);
  }, [brightnessService]);
  // Only a missing setting falls back to the system's value. A stored 0 counts as set and shows
  // 0%, while no setting and a system value of 0.4 show 40%. The first move of the slider stores a
  // value, and from then on the system's one is ignored.
  const brightness = settings.brightness ?? ofSystem;

  // Changes the reader's colour at once and lets the app's appearance follow in the background.
  const chooseTheme = (themeColor: ReaderThemeColor) => {
    // Has to be read before the change, because the sync needs the old colour as well as the new
    // one.
    const previous = controller.settings.themeColor;
    controller.change({ themeColor });
    // Without an app scope around the panel, only the reader's own colour changes.
    const appSettings = AppScope.maybeOf(context)?.appSettings;
    // Not awaited: a failure is logged, and the colour chosen for the reader stands.
    if (appSettings) AppearanceSync.onReaderThemeChanged(appSettings, previous, themeColor).catch(logRefusal);
  };

  return (
    <div className={styles.panel} data-testid="brightness-panel">
      <PillSlider
        testId="brightness-slider"
        label={tr('亮度', 'Brightness')}
        value={brightness}
        valueText={`${Math.round(brightness * 100)}%`}
        step={0.05}
        leading={<Icon name="sun" size={18} />}
        trailing={<Icon name="sun" size={23} />}
        whileDragged={() => controller.holdStoring()}
        onChanged={(value) => controller.change({ brightness: value })}
      />
      <fieldset className={styles.group}>
        <legend>{tr('颜色', 'Color')}</legend>
        {optionNames(readerThemeColors).map((theme) => (
          <button
            key={theme}
            type="button"
            className={styles.theme}
            style={{
              background: theme === 'night' ? '#242d38' : cssColor(readerThemeColors[theme].pageColor),
              color: cssColor(ReaderPanelStyle.accent(theme)),
            }}
            aria-label={tr(...readerThemeColors[theme].label)}
            aria-pressed={theme === settings.themeColor}
            data-testid={`theme-color-${theme}`}
            onClick={() => chooseTheme(theme)}
          >
            {theme === 'night' && <Icon name="moon" size={22} />}
          </button>
        ))}
      </fieldset>
      <fieldset className={`${styles.group} ${styles.backgrounds}`}>
        <legend>{tr('背景', 'Background')}</legend>
        {optionNames(readerBackgrounds).map((background) => (
          <button
            key={background}
            type="button"
            className={styles.background}
            aria-label={tr(...readerBackgrounds[background])}
            aria-pressed={background === settings.background}
            data-testid={`reader-background-${background}`}
            onClick={() => controller.change({ background })}
          >
            <ReaderBackgroundPreview theme={settings.themeColor} background={background} />
          </button>
        ))}
      </fieldset>
    </div>
  );
}
