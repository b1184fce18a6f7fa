import { useEffect } from 'react';
import { LatestLoad } from '../../../common/latest_load.ts';
import { Icon } from '../../../ui/controls/icons.tsx';
import { Tappable } from '../../../ui/controls/tappable.tsx';
import { AccountFormHint } from '../../../ui/forms/account_form.tsx';
import { ErrorState } from '../../../ui/pages/error_state.tsx';
import { LoadingState } from '../../../ui/pages/loading_state.tsx';
import { PageScaffold } from '../../../ui/pages/page_scaffold.tsx';
import { SettingsGroup } from '../../../ui/pages/settings_group.tsx';
import { useOwned } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { SettingsScaffold } from '../settings_elements.tsx';
import styles from './acknowledgements_page.module.css';
import { type Credit, credits } from './credits.ts';

export function AcknowledgementsPage() {
  const { tr, navigator } = useViewContext();
  return (
    <SettingsScaffold title={tr('开源致谢', 'Open-source acknowledgments')}>
      <SettingsGroup>
        {credits.map((credit) => (
          <Tappable
            key={credit.name}
            className={styles.credit}
            testId={`credit-${credit.name}`}
            onTap={credit.text ? () => navigator.push('/license', () => <LicensePage credit={credit} />) : undefined}
          >
            <div>
              <h2>{credit.name}</h2>
              <p>{tr(...credit.description)}</p>
              <p>{`${credit.license} · ${credit.address}`}</p>
            </div>
            {credit.text && <Icon name="chevron-right" size={18} />}
          </Tappable>
        ))}
      </SettingsGroup>
      <AccountFormHint
        text={tr(
          '感谢以上开源项目与数据集的贡献者。',
          'Thank you to the contributors to these open-source projects and datasets.',
        )}
      />
    </SettingsScaffold>
  );
}

const loadTexts = async () => (await import('./license_texts.ts')).licenseTexts;

function LicensePage({ credit }: { readonly credit: Credit }) {
  const texts = useOwned(() => new LatestLoad<Readonly<Record<string, string>>>());
  useEffect(() => void texts.load(loadTexts), [texts]);
  return (
    <PageScaffold title={`${credit.name} · ${credit.license}`} padding={16} wide>
      {texts.loading && <LoadingState />}
      {texts.error !== undefined && <ErrorState alone onRetry={() => texts.load(loadTexts)} />}
      <p className={styles.license} lang="en" data-testid="license-text">
        {texts.value?.[credit.text!]}
      </p>
    </PageScaffold>
  );
}
