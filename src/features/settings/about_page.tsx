/*
 * Shows the app's version, its legal links and the maker's details, with a row for checking for
 * updates where the app supports that. The page reads fixed facts from appPackage and maker, while
 * the row follows the update controller and redraws as a check proceeds. A check started from the
 * row ends in the update dialog or in a toast.
 */
import { useEffect } from 'react';
import symbol from '../../../assets/brand/vuna-symbol-flat.svg?url';
import { AppScope } from '../../app/app_scope.ts';
import { showAppUpdateDialog } from '../../app/routes.tsx';
import { debugLog, describeError, logFailure } from '../../common/debug_log.ts';
import type { AppUpdateController } from '../../data/update/app_update_controller.ts';
import { appPackage } from '../../platform/app_package.ts';
import { openLink } from '../../platform/open_link.ts';
import { showVunaToast } from '../../ui/layers/vuna_toast.tsx';
import { privacyUrl, termsUrl } from '../../ui/pages/legal_pages.tsx';
import { PageScaffold } from '../../ui/pages/page_scaffold.tsx';
import { SettingsGroup, SettingsTile } from '../../ui/pages/settings_group.tsx';
import { WideBody } from '../../ui/pages/wide_body.tsx';
import { useNotifier } from '../../ui/use_notifier.ts';
import { useViewContext } from '../../ui/view_context.ts';
import styles from './about_page.module.css';
import { openLegal, reportUnopenedLink } from './links.ts';
import { maker } from './maker.ts';

export function AboutVunaPage() {
  const context = useViewContext();
  const { tr } = context;
  // There may be no update controller at all; the check row then stays out, as it does when the
  // controller has no manual check.
  const { appUpdate, edition } = AppScope.of(context);
  const { version, buildNumber } = appPackage;
  // The filing number appears in the reader edition only. Its button is disabled without a
  // register address, which is what lets the tap handler assert that filingRegister is there. The
  // report of an unopened link runs only when openLink returns something falsy.
  return (
    <PageScaffold title={tr('关于 Vuna', 'About Vuna')}>
      <WideBody maxWidth={720}>
        <div className={styles.about}>
          <header>
            <img src={symbol} alt="" width={96} height={96} data-testid="about-logo" />
            <h2>Vuna</h2>
            <p data-testid="about-version">
              {tr('版本 ', 'Version ') + version + (buildNumber ? ` (${buildNumber})` : '')}
            </p>
          </header>
          {appUpdate?.supportsManualCheck && <CheckRow controller={appUpdate} />}
          <h3 data-testid="about-legal-label">{tr('法律条款', 'Legal')}</h3>
          <SettingsGroup>
            <SettingsTile
              title={tr('用户服务协议', 'Terms of Use')}
              onTap={() => openLegal(context, termsUrl)}
              testId="about-legal-terms"
            />
            <SettingsTile
              title={tr('隐私政策', 'Privacy Policy')}
              onTap={() => openLegal(context, privacyUrl)}
              testId="about-legal-privacy"
            />
          </SettingsGroup>
          <footer>
            {maker.copyright && <p data-testid="about-copyright">{maker.copyright}</p>}
            {maker.name && <p data-testid="about-company">{maker.name + tr(' 版权所有', ' · All rights reserved')}</p>}
            {edition === 'reader' && maker.filingNumber && (
              <p>
                {tr('App 备案号', 'App registration number')}
                <button
                  type="button"
                  data-testid="about-app-filing"
                  disabled={!maker.filingRegister}
                  onClick={() => openLink(maker.filingRegister!) || reportUnopenedLink(context)}
                >
                  {maker.filingNumber}
                </button>
              </p>
            )}
          </footer>
        </div>
      </WideBody>
    </PageScaffold>
  );
}

function CheckRow({ controller }: { readonly controller: AppUpdateController }) {
  const context = useViewContext();
  const { tr } = context;
  const { checking, lastCheck } = useNotifier(controller);
  // An earlier result is hidden while a new check runs, so the dot never stands beside
  // "Checking…".
  const hasNews = !checking && lastCheck?.updateAvailable === true;
  const known = hasNews ? tr('发现新版本', 'Update available') : `v${appPackage.version}`;

  // With the first new release, the files that this page would load it from are gone from the server.
  useEffect(() => void showAppUpdateDialog.load().catch(logFailure('The update dialog did not load')), []);

  // Handles its own failures, as the tile is handed the bare async function. The dialog is awaited
  // inside the try, so a dialog that fails to open ends in the same toast as a failed check.
  const checkForUpdate = async () => {
    try {
      const { latest, updateAvailable, forceUpdate } = await controller.check();
      // The reader may have left the page during the request, and then there is nothing to show
      // the result on.
      if (!context.mounted) return;
      if (latest && updateAvailable) await showAppUpdateDialog(context, latest, { forced: forceUpdate });
      else showVunaToast(context, tr('当前已是最新版本', 'You are on the latest version'));
    } catch (error) {
      // Logged before the mounted check, so that the failure is recorded even when the page is
      // gone.
      debugLog(`The check for updates failed: ${describeError(error)}`);
      if (!context.mounted) return;
      showVunaToast(context, tr('检查更新失败，请稍后重试', 'Could not check for updates. Please try again later.'));
    }
  };

  // Without onTap during a check, a second tap cannot start another one.
  return (
    <SettingsGroup>
      <SettingsTile
        title={tr('检查更新', 'Check for updates')}
        value={checking ? tr('检查中…', 'Checking…') : known}
        dot={hasNews}
        chevron
        onTap={checking ? undefined : checkForUpdate}
        testId="about-check-update"
      />
    </SettingsGroup>
  );
}
