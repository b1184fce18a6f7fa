import type { ReactNode } from 'react';
import { AppScope } from '../../app/app_scope.ts';
import { logFailure } from '../../common/debug_log.ts';
import { PageScaffold } from '../../ui/pages/page_scaffold.tsx';
import { SettingsTile } from '../../ui/pages/settings_group.tsx';
import { useNotifier } from '../../ui/use_notifier.ts';
import { useViewContext } from '../../ui/view_context.ts';
import styles from './settings.module.css';

export interface SettingsScaffoldProps {
  readonly title: string;
  readonly testId?: string;
  readonly children: ReactNode;
}

/** A page of cards, one under the other. */
export function SettingsScaffold({ title, testId, children }: SettingsScaffoldProps) {
  return (
    <PageScaffold title={title} padding="8px 16px 24px" testId={testId} wide>
      <div className={styles.cards}>{children}</div>
    </PageScaffold>
  );
}

export interface AppSettingSwitchProps {
  readonly name: 'keepAwake' | 'allowLandscape' | 'tapLeftNext' | 'aiRefine';
  readonly title: string;
}

export function AppSettingSwitch({ name, title }: AppSettingSwitchProps) {
  const controller = useNotifier(AppScope.of(useViewContext()).appSettings);
  return (
    <SettingsTile
      title={title}
      switchValue={controller.settings[name]}
      onChanged={(value) => controller.update(controller.settings.copyWith({ [name]: value })).catch(logNotStored)}
      testId={`settings-${name}`}
    />
  );
}

/** The choice holds all the same, until the app ends. */
export const logNotStored = logFailure('Settings not stored');
