/*
 * Connects the settings panels to the live reader screen, each inside an inline surface in the
 * current theme. The panels know nothing of the screen: they get the reader settings from its
 * scope, and small callbacks pass their events on to automatic paging, the bars, the cards and
 * speech. Settings and translation also tell the bars when a page below their main one opens or
 * closes.
 */
import { screenBrightness } from '../../../platform/brightness.ts';
import { volumeKeysAvailable } from '../../../platform/volume_keys.ts';
import { useNotifier } from '../../../ui/use_notifier.ts';
import type { ReaderChromeProps } from '../bars/reader_chrome.tsx';
import { ReaderInlinePanelSurface } from '../panels/inline_panel_surface.tsx';
import { BrightnessPanel } from './brightness_panel.tsx';
import { ReaderSettingsSheet } from './reader_settings_sheet.tsx';
import { TranslationSettingsPanel } from './translation_settings_panel.tsx';

// The panels of this room, joined to the screen.

export function HostedSettings({ screen, theme }: ReaderChromeProps) {
  // Subscribing here keeps the toggle's label right when automatic paging starts or stops while
  // the panel is open.
  const autoPage = useNotifier(screen.autoPage);
  return (
    <ReaderInlinePanelSurface themeColor={theme} testId="settings-inline-panel">
      <ReaderSettingsSheet
        controller={screen.scope.readerSettings}
        hasVolumeKeys={volumeKeysAvailable()}
        autoPaging={autoPage.isRunning}
        onToggleAutoPage={() => autoPage.toggle()}
        onSubPanelChanged={(isOpen) => screen.bars.setSubPage(isOpen)}
      />
    </ReaderInlinePanelSurface>
  );
}

/**
 * Needs no callbacks to the screen, since everything chosen in this panel goes through the reader
 * settings.
 */
export function HostedBrightness({ screen, theme }: ReaderChromeProps) {
  return (
    <ReaderInlinePanelSurface themeColor={theme} testId="brightness-inline-panel">
      <BrightnessPanel settings={screen.scope.readerSettings} brightnessService={screenBrightness} />
    </ReaderInlinePanelSurface>
  );
}

/**
 * The functions previewSpeech and stop are handed over bare, so they must work without being
 * called on cards or speech.
 */
export function HostedTranslation({ screen: { scope, bars, cards, speech }, theme }: ReaderChromeProps) {
  return (
    <ReaderInlinePanelSurface themeColor={theme} testId="translation-inline-panel">
      <TranslationSettingsPanel
        controller={scope.readerSettings}
        speaking={speech.speaking}
        onPreview={cards.previewSpeech}
        onStopPreview={speech.stop}
        onSubPageChanged={(isOpen) => bars.setSubPage(isOpen)}
        onCollapse={() => bars.closePanel()}
      />
    </ReaderInlinePanelSurface>
  );
}
