import { AppScope } from '../../app/app_scope.ts';
import { ensureRegistered } from '../../app/routes.tsx';
import { appLanguageNames } from '../../common/app_language.ts';
import { logout } from '../../data/session/account_calls.ts';
import { showAppLanguagePicker } from '../../ui/layers/app_language_picker.tsx';
import { showVunaToast } from '../../ui/layers/vuna_toast.tsx';
import { openLegalUrl, privacyUrl, termsUrl } from '../../ui/pages/legal_pages.tsx';
import { PageScaffold } from '../../ui/pages/page_scaffold.tsx';
import { SettingsGroup, SettingsTile } from '../../ui/pages/settings_group.tsx';
import { useNotifier } from '../../ui/use_notifier.ts';
import { useViewContext } from '../../ui/view_context.ts';
import styles from './me_page.module.css';

export interface MePageProps {
  /** These two lead to the learning tab. */
  readonly onOpenVocab?: () => void;
  readonly onOpenRecords?: () => void;
}

export function MePage({ onOpenVocab, onOpenRecords }: MePageProps) {
  const context = useViewContext();
  const { tr } = context;
  const session = useNotifier(AppScope.of(context).session);
  const signedIn = session.status === 'authed';
  const signOut = () =>
    logout(session).catch(() =>
      showVunaToast(context, tr('退出失败，请稍后重试', 'Could not sign out. Try again later.')),
    );
  const openLegal = async (address: URL) => {
    const opened = await openLegalUrl(context, address);
    if (!opened && context.mounted) showVunaToast(context, tr('无法打开链接', 'Could not open the link'));
  };
  return (
    <PageScaffold padding="16px" wide>
      <h1 className={styles.title}>{tr('我的', 'Me')}</h1>
      <SettingsGroup>
        <SettingsTile
          title={
            signedIn ? (session.tokens?.pair.user.phoneMask ?? tr('已登录', 'Signed in')) : tr('点击登录', 'Sign in')
          }
          onTap={() => ensureRegistered(context, 'profile')}
          testId="me-account-entry"
        />
        {signedIn && <SettingsTile title={tr('退出登录', 'Sign out')} onTap={signOut} testId="settings-logout" />}
        <SettingsTile title={tr('翻译统计', 'Translation stats')} onTap={onOpenVocab} testId="me-translation-stats" />
        <SettingsTile title={tr('阅读时长', 'Reading time')} onTap={onOpenRecords} testId="me-time" />
        <SettingsTile
          title={tr('界面语言', 'App language')}
          value={appLanguageNames[context.appLanguage]}
          onTap={() => showAppLanguagePicker(context)}
          testId="settings-interface-language"
        />
        <SettingsTile
          title={tr('隐私政策', 'Privacy Policy')}
          onTap={() => openLegal(privacyUrl)}
          testId="settings-privacy"
        />
        <SettingsTile
          title={tr('用户协议', 'Terms of Use')}
          onTap={() => openLegal(termsUrl)}
          testId="settings-terms"
        />
      </SettingsGroup>
    </PageScaffold>
  );
}
