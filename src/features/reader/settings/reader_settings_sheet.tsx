/*
 * Shows the main page of text and paging settings, or one of three sub panels in its place. Which
 * one is open is local state, and each switch goes through a single function that also tells the
 * host, so the two can't drift apart. The sheet holds the one subscription to the controller; the
 * main view and the sub panels read the settings as they are drawn and depend on the sheet to draw
 * them again. Changes go directly to the controller, with no step to confirm them.
 */
import { useState } from 'react';
import { clamp } from '../../../common/clamp.ts';
import { lineHeightPresets, marginPresets, optionNames, pageModes } from '../../../engine/settings/reader_options.ts';
import type { ReaderSettingsController } from '../../../engine/settings/reader_settings_controller.ts';
import { Icon } from '../../../ui/controls/icons.tsx';
import { Switch } from '../../../ui/controls/switch.tsx';
import { useNotifier } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { LevelSlider } from '../panels/pill_slider.tsx';
import { useFocusReturn } from '../panels/use_focus_return.ts';
import styles from './reader_settings_sheet.module.css';
import { FontPanel, IndentPanel, PageModePanel, type PageModePanelProps } from './sub_panels.tsx';

type SubPanel = 'main' | 'font' | 'indent' | 'pageMode';

/**
 * Level 0 of the font slider stands for this size and each level adds 1.
 */
const smallestFont = 14;
/**
 * With 14 as the smallest, 15 levels cover the sizes 14 to 28.
 */
const fontLevels = 15;
/**
 * The position in this list is the slider's level, so the order of the presets in the options
 * table decides what lies at the small and the large end.
 */
const margins = optionNames(marginPresets);
/**
 * Ordered like the margins: the first preset sits at the tight end and the last at the loose one.
 */
const lineHeights = optionNames(lineHeightPresets);

/**
 * The way back is left out because the sheet supplies its own, which leads to the main view.
 */
export interface ReaderSettingsSheetProps extends Omit<PageModePanelProps, 'onBack'> {
  /** Without such keys their switch isn't offered. */
  readonly hasVolumeKeys: boolean;
  /**
   * Called with true when a sub panel opens and with false on the way back to the main view.
   */
  readonly onSubPanelChanged: (isOpen: boolean) => void;
}

/** How the text is set and how its pages turn. */
export function ReaderSettingsSheet({ hasVolumeKeys, onSubPanelChanged, ...props }: ReaderSettingsSheetProps) {
  // The only subscription in the sheet. Without it a choice in a sub panel would be stored but not
  // shown as chosen.
  const controller = useNotifier(props.controller);
  const [view, setView] = useState<SubPanel>('main');
  // Told whether a sub panel is open, as the switch of views removes the button that had the
  // focus.
  useFocusReturn(view !== 'main');
  // The one place that changes the view. Calling setView elsewhere would leave the host with a
  // wrong idea of what is open.
  const open = (next: SubPanel) => {
    setView(next);
    onSubPanelChanged(next !== 'main');
  };
  const subPanel = { controller, onBack: () => open('main') };
  // The view is the key of the sheet's element, so React builds a new element for each view and
  // nothing such as a scroll position carries over from the last one.
  return (
    <div key={view} className={styles.sheet} data-testid="reader-settings-sheet">
      {view === 'main' && <MainView controller={controller} hasVolumeKeys={hasVolumeKeys} onOpen={open} />}
      {view === 'font' && <FontPanel {...subPanel} />}
      {view === 'indent' && <IndentPanel {...subPanel} />}
      {view === 'pageMode' && <PageModePanel {...props} {...subPanel} />}
    </div>
  );
}

interface MainViewProps {
  readonly controller: ReaderSettingsController;
  readonly hasVolumeKeys: boolean;
  readonly onOpen: (view: SubPanel) => void;
}

/**
 * The first page: sliders for size, margins and line spacing, entries to the sub panels, and the
 * switch for the volume keys where there are any.
 */
function MainView({ controller, hasVolumeKeys, onOpen }: MainViewProps) {
  const context = useViewContext();
  const { tr, isEnglish } = context;
  const { settings } = controller;
  // A stored size may have a fraction: 17.6 is shown as 18, which is level 4. A size outside the
  // slider's range, such as 32, keeps its true number as text while the thumb rests at the last
  // level, 14.
  const fontSize = Math.round(settings.fontSize);
  const whileDragged = () => controller.holdStoring();
  // What the two preset sliders share. Levels count from 0 but are told from 1, so index 1 of 3
  // reads "2 / 3". The thumb carries the slider's name, with a style of its own for the longer
  // English words.
  const presetSlider = (label: string, count: number, index: number) => ({
    label,
    count,
    index,
    valueText: `${index + 1} / ${count}`,
    thumbChild: <span className={isEnglish ? styles.longThumbLabel : styles.thumbLabel}>{label}</span>,
    whileDragged,
  });
  // A row that leads to a sub panel. Two of the three labels name the current setting, so it can
  // be read without opening the panel.
  const entry = (view: SubPanel, testId: string, label: string) => (
    <button type="button" className={styles.entry} data-testid={testId} onClick={() => onOpen(view)}>
      {label}
      <Icon name="chevron-right" size={18} />
    </button>
  );
  const volumeKeysLabel = tr('音量键翻页', 'Turn pages with volume buttons');

  return (
    <div className={styles.main} data-testid="settings-main">
      <LevelSlider
        testId="settings-font-size"
        label={tr('字号', 'Font size')}
        count={fontLevels}
        index={clamp(fontSize - smallestFont, 0, fontLevels - 1)}
        valueText={`${fontSize}`}
        thumbChild={fontSize}
        leading="A"
        trailing={<span className={styles.largeLetter}>A</span>}
        whileDragged={whileDragged}
        onChanged={(level) => controller.change({ fontSize: smallestFont + level })}
      />
      <div className={styles.pair}>
        <LevelSlider
          {...presetSlider(tr('边距', 'Margins'), margins.length, margins.indexOf(settings.marginPreset))}
          testId="settings-margin"
          leading={tr('小', 'Small')}
          trailing={tr('大', 'Large')}
          onChanged={(level) => controller.change({ marginPreset: margins[level]! })}
        />
        <LevelSlider
          {...presetSlider(
            tr('行距', 'Line spacing'),
            lineHeights.length,
            lineHeights.indexOf(settings.lineHeightPreset),
          )}
          testId="settings-line-height"
          leading={tr('紧', 'Tight')}
          trailing={tr('松', 'Loose')}
          onChanged={(level) => controller.change({ lineHeightPreset: lineHeights[level]! })}
        />
      </div>
      <div>
        <div className={styles.entries}>
          {entry('font', 'settings-entry-font', tr('字体样式', 'Typeface'))}
          {entry(
            'indent',
            'settings-entry-indent',
            settings.textIndent ? tr('首行缩进', 'First-line indent') : tr('首行顶格', 'No indent'),
          )}
          {entry('pageMode', 'settings-entry-page-mode', tr(...pageModes[settings.pageMode]))}
        </div>
        {hasVolumeKeys && (
          <label className={styles.volumeKeys}>
            <span>
              {volumeKeysLabel}
              <small>{tr('音量上键上一页，音量下键下一页', 'Volume up goes back; volume down goes forward')}</small>
            </span>
            <Switch
              label={volumeKeysLabel}
              value={settings.volumeKeyPaging}
              testId="settings-volume-paging"
              onChanged={(volumeKeyPaging) => controller.change({ volumeKeyPaging })}
            />
          </label>
        )}
      </div>
    </div>
  );
}
