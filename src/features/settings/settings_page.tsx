import type { ReactNode } from 'react';
import { AppScope } from '../../app/app_scope.ts';
import { ensureRegistered, openAccount } from '../../app/routes.tsx';
import { appLanguageNames } from '../../common/app_language.ts';
import { formatBytes } from '../../common/format/format_number.ts';
import { appPackage } from '../../platform/app_package.ts';
import { orientationLockAvailable } from '../../platform/orientation.ts';
import { volumeKeysAvailable } from '../../platform/volume_keys.ts';
import { Spinner } from '../../ui/controls/buttons.tsx';
import { showAppLanguagePicker } from '../../ui/layers/app_language_picker.tsx';
import { privacyUrl, termsUrl } from '../../ui/pages/legal_pages.tsx';
import { SettingsGroup, SettingsTile } from '../../ui/pages/settings_group.tsx';
import { useNotifier, useOwned } from '../../ui/use_notifier.ts';
import { useViewContext } from '../../ui/view_context.ts';
import { AboutVunaPage } from './about_page.tsx';
import {
  appearanceLabels,
  AppearancePage,
  pageModeLabels,
  PageModePage,
  TranslationSettingsPage,
} from './choice_pages.tsx';
import { AcknowledgementsPage } from './credits/acknowledgements_page.tsx';
import { DictPacksPage } from './dict_packs_page.tsx';
import { HelpPage } from './help_page.tsx';
import { openLegal } from './links.ts';
import styles from './settings.module.css';
import { AppSettingSwitch, SettingsScaffold } from './settings_elements.tsx';
import { SettingsState } from './settings_state.ts';

export function SettingsPage({ onSignedOut }: { readonly onSignedOut?: (() => void) | undefined }) {
  const context = useViewContext();
  const { tr } = context;
  const scope = AppScope.of(context);
  const session = useNotifier(scope.session);
  const { appearance } = useNotifier(scope.appSettings).settings;
  const reader = useNotifier(scope.readerSettings);
  const state = useOwned(() => new SettingsState(context));
  const opens = (name: string, page: ReactNode) => ({
    testId: `settings-${name}`,
    onTap: () => context.navigator.push(`/settings/${name}`, () => page),
  });

  return (
    <SettingsScaffold title={tr('设置', 'Settings')} testId="settings-page">
      <SettingsGroup>
        <AppSettingSwitch name="keepAwake" title={tr('阅读时不自动锁屏', 'Keep screen awake while reading')} />
        {orientationLockAvailable() && (
          <AppSettingSwitch name="allowLandscape" title={tr('阅读时允许横屏', 'Allow landscape while reading')} />
        )}
        <AppSettingSwitch name="tapLeftNext" title={tr('点击左侧翻到下一页', 'Tap left for the next page')} />
        {volumeKeysAvailable() && (
          <SettingsTile
            title={tr('使用音量键翻页', 'Turn pages with volume buttons')}
            switchValue={reader.settings.volumeKeyPaging}
            onChanged={(volumeKeyPaging) => reader.change({ volumeKeyPaging })}
            testId="settings-volumeKeyPaging"
          />
        )}
        <SettingsTile
          title={tr('翻页方式', 'Page turning')}
          value={pageModeLabels(context)[reader.settings.pageMode]}
          {...opens('pageMode', <PageModePage />)}
        />
        <SettingsTile
          title={tr('深色模式', 'Appearance')}
          value={appearanceLabels(context)[appearance]}
          {...opens('appearance', <AppearancePage />)}
        />
        <SettingsTile
          title={tr('界面语言', 'App language')}
          value={appLanguageNames[context.appLanguage]}
          onTap={() => showAppLanguagePicker(context)}
          testId="settings-interface-language"
        />
      </SettingsGroup>
      <SettingsGroup>
        <SettingsTile
          title={tr('翻译设置', 'Translation settings')}
          {...opens('translation', <TranslationSettingsPage />)}
        />
        <SettingsTile title={tr('词典语言包', 'Dictionary packs')} {...opens('dictPacks', <DictPacksPage />)} />
      </SettingsGroup>
      <SettingsGroup>
        <SettingsTile
          title={tr('账号与安全', 'Account and security')}
          onTap={() => openAccount(context, onSignedOut)}
          testId="settings-account"
        />
        <SettingsTile
          title={tr('清理缓存', 'Clear cache')}
          value={state.cacheBytes === undefined ? '…' : formatBytes(state.cacheBytes)}
          onTap={() => state.confirmCleanCache()}
          testId="settings-cache"
        />
      </SettingsGroup>
      <SettingsGroup>
        <SettingsTile
          title={tr('关于 Vuna', 'About Vuna')}
          value={appPackage.version}
          {...opens('about', <AboutVunaPage />)}
        />
        <SettingsTile
          title={tr('使用指南', 'User guide')}
          value={state.openingGuide ? tr('正在打开…', 'Opening…') : undefined}
          onTap={state.openingGuide ? undefined : () => state.openUserGuide()}
          testId="settings-user-guide"
        />
        <SettingsTile
          title={tr('开源致谢', 'Open-source acknowledgments')}
          {...opens('acknowledgements', <AcknowledgementsPage />)}
        />
        <SettingsTile
          title={tr('隐私政策', 'Privacy Policy')}
          onTap={() => openLegal(context, privacyUrl)}
          testId="settings-privacy"
        />
        <SettingsTile
          title={tr('用户协议', 'Terms of Use')}
          onTap={() => openLegal(context, termsUrl)}
          testId="settings-terms"
        />
        <SettingsTile title={tr('帮助与反馈', 'Help and feedback')} {...opens('help', <HelpPage />)} />
      </SettingsGroup>
      <SettingsGroup>
        {session.status === 'authed' || state.signingOut ? (
          <button
            type="button"
            className={styles.signOut}
            disabled={state.signingOut}
            data-testid="settings-logout"
            onClick={() => state.confirmLogout(onSignedOut)}
          >
            {state.signingOut && <Spinner size={18} />}
            {tr('退出登录', 'Sign out')}
          </button>
        ) : (
          <button
            type="button"
            className={styles.signIn}
            data-testid="settings-login"
            onClick={() => ensureRegistered(context, 'profile')}
          >
            {tr('登录 / 注册', 'Sign in / Sign up')}
          </button>
        )}
      </SettingsGroup>
    </SettingsScaffold>
  );
}
