import { clamp } from '../../common/clamp.ts';
import { asObject, type JsonObject } from '../../common/json_values.ts';
import {
  type AutoPageDirection,
  type AutoPageGuideColor,
  type LineHeightPreset,
  type MarginPreset,
  type PageMode,
  type ReaderBackground,
  type ReaderFontFamily,
  type ReaderLayoutMode,
  type ReaderTapAction,
  type ReaderThemeColor,
  type TargetLanguage,
  autoPageDirections,
  autoPageGuideColors,
  lineHeightPresets,
  marginHorizontal,
  marginPresets,
  marginVertical,
  pageModes,
  readerBackgrounds,
  readerFontFamilies,
  readerLayoutModes,
  readerTapActions,
  readerThemeColors,
  targetLanguageLabels,
} from './reader_options.ts';

export type ReaderSettingsFields = Omit<ReaderSettings, 'copyWith' | 'toJson' | 'marginHorizontal' | 'marginVertical'>;

const storedVersion = 2;

/** Every reading preference. Never changes: `copyWith` gives the changed ones. */
export class ReaderSettings {
  readonly fontSize: number = 18;
  readonly marginPreset: MarginPreset = 'level4';
  readonly lineHeightPreset: LineHeightPreset = 'level4';
  readonly fontFamily: ReaderFontFamily = 'system';
  readonly textIndent: boolean = true;
  readonly paragraphSpacing: boolean = true;
  readonly themeColor: ReaderThemeColor = 'white';
  readonly background: ReaderBackground = 'plain';
  readonly pageMode: PageMode = 'simulation';
  readonly layoutMode: ReaderLayoutMode = 'auto';
  readonly autoPageSpeed: number = 1.5;
  readonly autoPageDirection: AutoPageDirection = 'horizontal';
  readonly autoPageGuideColor: AutoPageGuideColor = 'none';
  /** From 0 to 1; undefined leaves it to the system. */
  readonly brightness: number | undefined = undefined;
  readonly targetLang: TargetLanguage = 'zh-Hans';
  readonly ttsRate: number = 0.85;
  /** A single tap takes a word, a double tap a sentence, a triple tap a paragraph. */
  readonly singleTapAction: ReaderTapAction = 'translate';
  readonly doubleTapAction: ReaderTapAction = 'translate';
  readonly tripleTapAction: ReaderTapAction = 'translate';
  readonly volumeKeyPaging: boolean = false;

  constructor(fields: Partial<ReaderSettingsFields> = {}) {
    Object.assign(this, fields);
  }

  /** Reads the stored form. Throws a TypeError when a number is stored as something else. */
  static fromJson(json: JsonObject): ReaderSettings {
    const defaults = new ReaderSettings();
    const version = Math.trunc(numberIn(json, 'version') ?? 1);
    const isOld = version < storedVersion;
    const themeColor = isOld ? oldTheme(json['theme']) : (optionIn(readerThemeColors, json['themeColor']) ?? 'white');
    const ofTheme = asObject(json['backgrounds'])?.[themeColor];
    const tap = (key: string) => optionIn(readerTapActions, json[key]) ?? 'translate';
    const flag = (key: 'textIndent' | 'paragraphSpacing' | 'volumeKeyPaging') => {
      const value = json[key];
      return typeof value === 'boolean' ? value : defaults[key];
    };
    return new ReaderSettings({
      fontSize: clampedIn(json, 'fontSize', 14, 28) ?? defaults.fontSize,
      marginPreset: isOld ? nearestMargin(json) : namedMargin(json['marginPreset']),
      lineHeightPreset: isOld ? nearestLineHeight(json) : namedLineHeight(json['lineHeightPreset']),
      fontFamily: optionIn(readerFontFamilies, json['fontFamily']) ?? defaults.fontFamily,
      textIndent: flag('textIndent'),
      paragraphSpacing: flag('paragraphSpacing'),
      themeColor,
      background:
        optionIn(readerBackgrounds, json['background']) ?? optionIn(readerBackgrounds, ofTheme) ?? defaults.background,
      pageMode: optionIn(pageModes, json['pageMode']) ?? defaults.pageMode,
      layoutMode: optionIn(readerLayoutModes, json['layoutMode']) ?? defaults.layoutMode,
      autoPageSpeed: clampedIn(json, 'autoPageSpeed', 0.5, 3) ?? defaults.autoPageSpeed,
      autoPageDirection: optionIn(autoPageDirections, json['autoPageDirection']) ?? defaults.autoPageDirection,
      autoPageGuideColor: optionIn(autoPageGuideColors, json['autoPageGuideColor']) ?? defaults.autoPageGuideColor,
      brightness: clampedIn(json, 'brightness', 0, 1),
      targetLang: optionIn(targetLanguageLabels, json['targetLang']) ?? defaults.targetLang,
      ttsRate: clampedIn(json, 'ttsRate', 0.5, 1.5) ?? defaults.ttsRate,
      singleTapAction: tap('singleTapAction'),
      doubleTapAction: tap('doubleTapAction'),
      tripleTapAction: tap('tripleTapAction'),
      volumeKeyPaging: flag('volumeKeyPaging'),
      // So that the compiler names a field that is stored and not read back.
    } satisfies ReaderSettingsFields);
  }

  get marginHorizontal(): number {
    return marginHorizontal(this.marginPreset);
  }

  get marginVertical(): number {
    return marginVertical(this.marginPreset);
  }

  /** `brightness: undefined` goes back to the system's brightness. */
  copyWith(changes: Partial<ReaderSettingsFields>): ReaderSettings {
    return new ReaderSettings({ ...this, ...changes });
  }

  toJson(): JsonObject {
    const fields = Object.entries(this).filter(([, value]) => value !== undefined);
    return { version: storedVersion, ...Object.fromEntries(fields) };
  }
}

function optionIn<T extends string>(options: Readonly<Record<T, unknown>>, value: unknown): T | undefined {
  return typeof value === 'string' && Object.hasOwn(options, value) ? (value as T) : undefined;
}

/** Undefined for what is absent or not finite. */
function numberIn(json: JsonObject, key: string): number | undefined {
  const value = json[key];
  if (value === undefined || value === null) return undefined;
  if (typeof value !== 'number') throw new TypeError(`"${key}" is no number.`);
  return Number.isFinite(value) ? value : undefined;
}

function clampedIn(json: JsonObject, key: string, low: number, high: number): number | undefined {
  const value = numberIn(json, key);
  return value === undefined ? undefined : clamp(value, low, high);
}

function namedMargin(value: unknown): MarginPreset {
  const old = new Map<unknown, MarginPreset>([
    ['small', 'level2'],
    ['medium', 'level4'],
    ['large', 'level7'],
  ]);
  return old.get(value) ?? optionIn(marginPresets, value) ?? 'level4';
}

function namedLineHeight(value: unknown): LineHeightPreset {
  const old = new Map<unknown, LineHeightPreset>([
    ['tight', 'level2'],
    ['normal', 'level4'],
    ['loose', 'level7'],
  ]);
  return old.get(value) ?? optionIn(lineHeightPresets, value) ?? 'level4';
}

/** The first format had other themes; its "sepia" is today's green. */
function oldTheme(value: unknown): ReaderThemeColor {
  if (value === 'night') return 'night';
  return value === 'sepia' || value === 'eyeCare' ? 'green' : 'white';
}

function nearestMargin(json: JsonObject): MarginPreset {
  const horizontal = clampedIn(json, 'marginHorizontal', 0, 1e6) ?? 27;
  const vertical = clampedIn(json, 'marginVertical', 0, 1e6) ?? 34;
  return nearest(
    marginPresets,
    (preset) => Math.abs(marginHorizontal(preset) - horizontal) + Math.abs(marginVertical(preset) - vertical),
  );
}

function nearestLineHeight(json: JsonObject): LineHeightPreset {
  const multiplier = clampedIn(json, 'lineHeight', 0, 1e6) ?? 2.05;
  return nearest(lineHeightPresets, (preset) => Math.abs(lineHeightPresets[preset].multiplier - multiplier));
}

/** The earlier one wins a tie. Differences below a millionth are rounding. */
function nearest<T extends string>(options: Readonly<Record<T, unknown>>, distance: (option: T) => number): T {
  return (Object.keys(options) as T[]).reduce((best, option) =>
    distance(option) < distance(best) - 1e-6 ? option : best,
  );
}
