import { AppScope } from '../../app/app_scope.ts';
import type { LanguageContext } from '../../common/app_language.ts';
import type { Appearance } from '../../common/appearance.ts';
import { AppearanceSync } from '../../data/settings/appearance_sync.ts';
import { optionNames, type PageMode, targetLanguageLabels } from '../../engine/settings/reader_options.ts';
import { SettingsGroup, SettingsTile } from '../../ui/pages/settings_group.tsx';
import { useNotifier } from '../../ui/use_notifier.ts';
import { useViewContext } from '../../ui/view_context.ts';
import { AppSettingSwitch, logNotStored, SettingsScaffold } from './settings_elements.tsx';

export function appearanceLabels({ tr }: LanguageContext): Record<Appearance, string> {
  return { system: tr('跟随系统', 'System default'), light: tr('浅色', 'Light'), dark: tr('深色', 'Dark') };
}

export function pageModeLabels({ tr }: LanguageContext): Record<PageMode, string> {
  return {
    simulation: tr('仿真翻页', 'Page curl'),
    slide: tr('左右滑动', 'Horizontal slide'),
    scroll: tr('上下滚动', 'Vertical scroll'),
    cover: tr('覆盖翻页', 'Cover transition'),
  };
}

export function AppearancePage() {
  const context = useViewContext();
  const { appSettings, readerSettings } = AppScope.of(context);
  return (
    <SettingsScaffold title={context.tr('深色模式', 'Appearance')}>
      <Choices
        name="appearance"
        labels={appearanceLabels(context)}
        chosen={useNotifier(appSettings).settings.appearance}
        onChoose={(appearance) =>
          AppearanceSync.setAppearance(appSettings, appearance, readerSettings).catch(logNotStored)
        }
      />
    </SettingsScaffold>
  );
}

export function PageModePage() {
  const context = useViewContext();
  const reader = useNotifier(AppScope.of(context).readerSettings);
  return (
    <SettingsScaffold title={context.tr('翻页方式', 'Page turning')}>
      <Choices
        name="page-mode"
        labels={pageModeLabels(context)}
        chosen={reader.settings.pageMode}
        onChoose={(pageMode) => reader.change({ pageMode })}
      />
    </SettingsScaffold>
  );
}

export function TranslationSettingsPage() {
  const context = useViewContext();
  const { tr } = context;
  const reader = useNotifier(AppScope.of(context).readerSettings);
  return (
    <SettingsScaffold title={tr('翻译设置', 'Translation settings')}>
      <Choices
        name="target-lang"
        labels={targetLanguageLabels}
        chosen={reader.settings.targetLang}
        onChoose={(targetLang) => reader.change({ targetLang })}
      />
      <SettingsGroup>
        <AppSettingSwitch name="aiRefine" title={tr('单词 AI 精修', 'Refine word translations with AI')} />
      </SettingsGroup>
    </SettingsScaffold>
  );
}

interface ChoicesProps<T extends string> {
  readonly name: string;
  readonly labels: Readonly<Record<T, string>>;
  readonly chosen: T;
  readonly onChoose: (value: T) => void;
}

function Choices<T extends string>({ name, labels, chosen, onChoose }: ChoicesProps<T>) {
  return (
    <SettingsGroup>
      {optionNames(labels).map((value) => (
        <SettingsTile
          key={value}
          title={labels[value]}
          chosen={value === chosen}
          onTap={() => onChoose(value)}
          testId={`${name}-${value}`}
        />
      ))}
    </SettingsGroup>
  );
}
