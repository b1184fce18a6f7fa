import type { AppRelease } from '../../data/update/app_release.ts';
import { FilledButton, SecondaryActionButton } from '../../ui/controls/buttons.tsx';
import type { LayerOpener } from '../../ui/layers/layer_opener.tsx';
import { DialogFrame, DialogLayer, showVunaDialog } from '../../ui/layers/vuna_dialog.tsx';
import { showVunaToast } from '../../ui/layers/vuna_toast.tsx';
import { useOwned } from '../../ui/use_notifier.ts';
import { useViewContext } from '../../ui/view_context.ts';
import styles from './app_update_dialog.module.css';
import { UpdateOpener } from './update_opener.ts';

/** Offers a release. A forced one is no page of the stack: nothing can close it or open above it. */
export async function showAppUpdateDialog(
  context: LayerOpener,
  release: AppRelease,
  { forced }: { readonly forced: boolean },
): Promise<void> {
  const build = () => <AppUpdateDialog release={release} forced={forced} />;
  if (!forced) return showVunaDialog(context, build, { key: 'app-update-optional' });
  context.navigator.block(
    <DialogLayer build={build} options={{ key: 'app-update-forced', tapOutsideCloses: false }} />,
  );
}

function AppUpdateDialog({ release, forced }: { readonly release: AppRelease; readonly forced: boolean }) {
  const context = useViewContext();
  const { tr } = context;
  const opener = useOwned(() => new UpdateOpener(release));
  const notes = release.notesFor(context.isEnglish);

  const update = async () => {
    const opened = await opener.openUpdate();
    if (!context.mounted || opener.busy) return;
    if (!opened) showVunaToast(context, tr('无法打开链接', 'Could not open the link'));
    else if (!forced) context.route.close();
  };

  return (
    <DialogFrame
      title={forced ? tr('需要更新', 'Update required') : tr('发现新版本', 'Update available')}
      actions={
        <>
          {!forced && (
            <SecondaryActionButton
              label={tr('稍后', 'Later')}
              testId="app-update-later"
              onTap={() => context.route.close()}
            />
          )}
          <FilledButton
            label={tr('立即更新', 'Update now')}
            busy={opener.busy}
            testId="app-update-now"
            onTap={update}
          />
        </>
      }
    >
      <div className={styles.texts}>
        <p className={styles.version} data-testid="app-update-version">
          {release.label}
        </p>
        {forced && (
          <p data-testid="app-update-forced-note">
            {tr(
              '当前版本已停止支持，请更新后继续使用',
              'This version is no longer supported. Please update to continue.',
            )}
          </p>
        )}
        {notes && <p data-testid="app-update-notes">{notes}</p>}
      </div>
    </DialogFrame>
  );
}
