import { Endings } from '../../common/async/endings.ts';
import type { AppSettingsController } from '../../data/settings/app_settings_controller.ts';
import type { ReaderEngine } from '../../engine/reader/reader_engine.ts';
import type { ReaderSettingsController } from '../../engine/settings/reader_settings_controller.ts';
import { safeAreaInsets } from '../../platform/safe_area.ts';
import type { ReaderBars } from './bars/reader_bars.ts';

export interface EngineInputs {
  readonly readerSettings: ReaderSettingsController;
  readonly appSettings: AppSettingsController;
  readonly bars: ReaderBars;
  /** Ends what belongs to the old way of turning pages. */
  readonly beforePageModeChange: () => void;
}

/**
 * Tells the engine of settings, insets and bars, at once and until the returned function is called. Comes before the
 * opening, or the first page is laid out twice.
 */
export function feedEngine(engine: ReaderEngine, inputs: EngineInputs): () => void {
  const { readerSettings, appSettings, bars } = inputs;
  const endings = new Endings();
  const feed = (sources: readonly Parameters<Endings['listen']>[0][], tell: () => void) => {
    for (const source of sources) endings.listen(source, tell);
    tell();
  };

  feed([readerSettings], () => {
    const { settings } = readerSettings;
    if (settings.pageMode !== engine.pageMode) inputs.beforePageModeChange();
    engine.applySettings(settings);
    engine.setTrailingPageCount(settings.pageMode === 'scroll' ? 0 : 1);
  });
  feed([appSettings], () => (engine.tapLeftNext = appSettings.settings.tapLeftNext));
  feed([bars], () => engine.setChromeVisible(bars.guardsText));
  feed([bars, safeAreaInsets], () => {
    engine.setSafeInsets({ ...safeAreaInsets.value, ...(bars.showsSidebar && { right: 0 }) });
  });
  return () => endings.dispose();
}
