/*
 * Lets the reader choose the language of translations, what one, two or three taps on the text do,
 * and how fast speech is. The open page, the speech rate and the preview's progress live in a
 * state object owned by the panel, while the choices themselves are read from and written to the
 * settings controller. The panel draws either its main page or one list of options, and the header
 * and the system's way back both follow that page. The speech section takes the same state object
 * and adds a subscription to whether speech is sounding.
 */
import { useEffect, useRef } from 'react';
import type { LanguageContext } from '../../../common/app_language.ts';
import type { ValueNotifier } from '../../../common/change_notifier.ts';
import {
  optionNames,
  type ReaderTapAction,
  readerTapActions,
  type TargetLanguage,
  targetLanguageLabels,
} from '../../../engine/settings/reader_options.ts';
import { Icon } from '../../../ui/controls/icons.tsx';
import { useNotifier, useOwned } from '../../../ui/use_notifier.ts';
import { useBackHandler, useViewContext } from '../../../ui/view_context.ts';
import { PillSlider } from '../panels/pill_slider.tsx';
import { useFocusReturn } from '../panels/use_focus_return.ts';
import { Choice } from './choice.tsx';
import { SubPanelHeader } from './sub_panel_header.tsx';
import styles from './translation_settings_panel.module.css';
import {
  rateSteps,
  slowestRate,
  type TapPage,
  type TranslationPage,
  type TranslationSettingsHost,
  TranslationSettingsPanelState,
} from './translation_settings_state.ts';

/**
 * Chinese first and English second, the order in which tr takes them, so that a pair can be spread
 * into the call. The sub pages' titles also serve as the labels of the entries that lead to them.
 */
const titles: Readonly<Record<TranslationPage, readonly [string, string]>> = {
  main: ['翻译与朗读', 'Translation & audio'],
  language: ['翻译目标语言', 'Translation language'],
  single: ['单击文字', 'Single tap'],
  double: ['双击文字', 'Double tap'],
  triple: ['三击文字', 'Triple tap'],
};

/**
 * The part of the text that each kind of tap acts on. The keys do more than name it: they give the
 * order of the entries on the main page, and with TapAction added they form the name of the
 * setting, as in singleTapAction.
 */
const tapUnits: Readonly<Record<TapPage, readonly [string, string]>> = {
  single: ['单词', 'word'],
  double: ['句子', 'sentence'],
  triple: ['段落', 'paragraph'],
};

/**
 * Used only for the entry on the main page when the app is in English. The list of languages shows
 * each one under the label from the options table, whatever the app's language is.
 */
const englishNames: Readonly<Record<TargetLanguage, string>> = {
  'zh-Hans': 'Simplified Chinese',
  'zh-Hant': 'Traditional Chinese',
  en: 'English',
};

/**
 * Extends what the state object asks of its host, so the props as a whole can be handed to it.
 */
export interface TranslationSettingsPanelProps extends TranslationSettingsHost {
  readonly speaking: ValueNotifier<boolean>;
  /**
   * Called from the main page's header only. On the other pages the same place holds the way back
   * to the main page.
   */
  readonly onCollapse: () => void;
}

/** The language of translations, what taps on the text do, and the speed of speech. */
export function TranslationSettingsPanel(props: TranslationSettingsPanelProps) {
  const context = useViewContext();
  const { tr } = context;
  // Created through a factory and held by the panel, so the open page and the preview outlast a
  // redraw.
  const state = useOwned(() => new TranslationSettingsPanelState(props));
  const controller = useNotifier(props.controller);
  const { settings } = controller;
  const { page } = state;
  useFocusReturn(page !== 'main');
  // On a sub page the system's way back leads to the main page and counts as handled. On the main
  // page the handler returns false and leaves the step to whatever comes next.
  useBackHandler(() => {
    if (page !== 'main') state.returnToMain();
    return page !== 'main';
  });

  // A row with a title and its current value that opens the page it names. It sets its own key
  // because the three rows for taps are made in a loop.
  const entry = (to: TranslationPage, testId: string, value: string) => (
    <button key={to} type="button" className={styles.entry} data-testid={testId} onClick={() => state.open(to)}>
      <span className={styles.entryTexts}>
        {tr(...titles[to])}
        <span className={styles.value}>{value}</span>
      </span>
      <Icon name="chevron-right" size={18} />
    </button>
  );
  const { targetLang } = settings;

  // The page is the key of the scrolling box, so each page gets a new box and begins at its top.
  // Below the main page there are two kinds of list: languages, and the tap actions, where the
  // page's name picks the setting. On the page "double" both the chosen mark and the change use
  // doubleTapAction.
  return (
    <div className={styles.panel} data-testid="translation-settings-panel">
      {page === 'main' ? (
        <SubPanelHeader
          title={tr(...titles.main)}
          backKey="translation-settings-done"
          backTooltip={tr('收起翻译与朗读', 'Close translation & audio')}
          onBack={props.onCollapse}
          trailing={
            <button
              type="button"
              className={styles.reset}
              data-testid="translation-reset"
              onClick={() => state.reset()}
            >
              {tr('恢复默认设置', 'Restore defaults')}
            </button>
          }
        />
      ) : (
        <SubPanelHeader
          // Else the button that leads back would become the one that closes, and keep the focus.
          key="sub-page"
          title={tr(...titles[page])}
          backKey="translation-settings-back"
          backTooltip={tr('返回翻译与朗读', 'Back to translation & audio')}
          onBack={() => state.returnToMain()}
        />
      )}
      <div key={page} className={styles.scroll} data-testid="translation-settings-scroll">
        {page === 'main' ? (
          <>
            {entry(
              'language',
              'translation-target-lang',
              tr(targetLanguageLabels[targetLang], englishNames[targetLang]),
            )}
            {optionNames(tapUnits).map((tap) =>
              entry(tap, `translation-${tap}-tap`, actionLabel(context, settings[`${tap}TapAction`], tap)),
            )}
            <SpeechRate state={state} {...props} />
          </>
        ) : page === 'language' ? (
          optionNames(targetLanguageLabels).map((language) => (
            <Choice
              key={language}
              className={styles.option}
              chosen={language === targetLang}
              testId={`lang-option-${language}`}
              onTap={() => controller.change({ targetLang: language })}
            >
              <span lang={language}>{targetLanguageLabels[language]}</span>
            </Choice>
          ))
        ) : (
          optionNames(readerTapActions).map((action) => (
            <Choice
              key={action}
              className={styles.option}
              chosen={action === settings[`${page}TapAction`]}
              testId={`tap-action-${page}-${action}`}
              onTap={() => controller.change({ [`${page}TapAction`]: action })}
            >
              {actionLabel(context, action, page)}
            </Choice>
          ))
        )}
      </div>
    </div>
  );
}

/**
 * Names an action together with the text it acts on, both for the value on the main page and for
 * the options in the list.
 */
function actionLabel({ tr }: LanguageContext, action: ReaderTapAction, tap: TapPage): string {
  // The unit is already in the app's language when it enters both sentences, and tr then picks the
  // sentence that matches. In English, "word" gives "Translate word"; the Chinese sentence built
  // around it is thrown away.
  const unit = tr(...tapUnits[tap]);
  if (action === 'translate') return tr(`翻译${unit}`, `Translate ${unit}`);
  // Whatever is neither translate nor speak reads as doing nothing.
  return action === 'speak' ? tr(`朗读${unit}`, `Read ${unit} aloud`) : tr('不触发', 'Do nothing');
}

interface SpeechRateProps extends Pick<TranslationSettingsPanelProps, 'controller' | 'speaking'> {
  /**
   * Passed in and not created here, so the rate and the preview belong to the panel. This part is
   * drawn again when the panel is.
   */
  readonly state: TranslationSettingsPanelState;
}

/**
 * The preview button, the slider for the rate and the message shown when a preview fails.
 */
function SpeechRate({ state, controller, speaking }: SpeechRateProps) {
  const { tr } = useViewContext();
  // Subscribed to here, so the start and end of speech redraw this section.
  const isSpeaking = useNotifier(speaking).value;
  // A preview that was asked for counts as playing before any sound, so it can be stopped while it
  // is still starting. Once started, it counts only as long as speech goes on: when the speech
  // ends by itself, the button offers a preview again, though the state still says started.
  const isPlaying = state.preview === 'asked' || (state.preview === 'started' && isSpeaking);
  const label = tr('朗读速度', 'Speech speed');
  // Two decimals everywhere, so a rate of 1.5 reads 1.50 in the line, on the thumb and to screen
  // readers.
  const rate = state.rate.toFixed(2);
  // Empty unless the failure message is drawn, so the scrolling below does nothing for the other
  // stages of a preview.
  const failure = useRef<HTMLParagraphElement>(null);
  // A low screen shows only the panel's beginning.
  useEffect(() => void failure.current?.scrollIntoView({ block: 'nearest' }), [state.preview]);
  // The slider works with the distance from the slowest rate, not with the rate itself. A rate
  // 0.25 above the slowest stands at 0.25, and on a move the slowest rate is added back. Both
  // directions must use the same offset, or the thumb would jump as soon as it is touched.
  return (
    <>
      <div className={styles.rateLine}>
        {label}
        <button
          type="button"
          className={styles.preview}
          data-testid="translation-tts-preview"
          onClick={() => (isPlaying ? state.stopPreview() : void state.startPreview())}
        >
          <Icon name={isPlaying ? 'stop' : 'speaker'} size={18} />
          {isPlaying ? tr('停止试听', 'Stop preview') : tr('试听', 'Preview')}
        </button>
        <span className={styles.rate} data-testid="translation-tts-value">
          {rate}×
        </span>
      </div>
      <PillSlider
        testId="translation-tts-rate"
        label={label}
        value={state.rate - slowestRate}
        valueText={rate + tr('倍', '×')}
        step={1 / rateSteps}
        leading={tr('慢', 'Slow')}
        trailing={tr('快', 'Fast')}
        thumbChild={<span className={styles.thumbRate}>{rate}×</span>}
        whileDragged={() => controller.holdStoring()}
        onChanged={(fraction) => state.changeRate(slowestRate + fraction)}
      />
      {state.preview === 'failed' && (
        <p ref={failure} className={styles.failure} role="alert" data-testid="translation-preview-error">
          {tr(
            '暂时无法试听，请检查系统语音服务后重试。',
            "Can't play the preview. Check your system speech settings and try again.",
          )}
        </p>
      )}
    </>
  );
}
