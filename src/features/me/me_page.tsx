import { appLanguageNames } from '../../common/app_language.ts';
import { showAppLanguagePicker } from '../../ui/layers/app_language_picker.tsx';
import { showVunaToast } from '../../ui/layers/vuna_toast.tsx';
import { openLegalUrl, privacyUrl, termsUrl } from '../../ui/pages/legal_pages.tsx';
import { PageScaffold } from '../../ui/pages/page_scaffold.tsx';
import { SettingsGroup, SettingsTile } from '../../ui/pages/settings_group.tsx';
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
  const openLegal = async (address: URL) => {
    const opened = await openLegalUrl(context, address);
    if (!opened && context.mounted) showVunaToast(context, tr('无法打开链接', 'Could not open the link'));
  };
  return (
    <PageScaffold padding="16px" wide>
      <h1 className={styles.title}>{tr('我的', 'Me')}</h1>
      <SettingsGroup>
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
