import { useEffect, useState } from 'react';
import { AppScope } from '../../app/app_scope.ts';
import { bookLanguageName, dictPackLanguages } from '../../common/book_language.ts';
import { debugLog, describeError, logFailure } from '../../common/debug_log.ts';
import { dictErrorText } from '../../dict/dict_error_text.ts';
import type { DictPackSnapshot } from '../../dict/dict_pack_info.ts';
import type { DictPackStore } from '../../dict/dict_pack_store.ts';
import { FilledButton, SecondaryActionButton } from '../../ui/controls/buttons.tsx';
import { AccountFormHint } from '../../ui/forms/account_form.tsx';
import { showVunaToast } from '../../ui/layers/vuna_toast.tsx';
import { AppCard } from '../../ui/pages/app_card.tsx';
import { useNotifier } from '../../ui/use_notifier.ts';
import { useViewContext } from '../../ui/view_context.ts';
import { packAction, packStatusText } from './pack_status.ts';
import styles from './settings.module.css';
import { SettingsScaffold } from './settings_elements.tsx';

export function DictPacksPage() {
  const context = useViewContext();
  const { tr } = context;
  const store = useNotifier(AppScope.of(context).dictPacks);
  const [hasAsked, setAsked] = useState(false);
  useEffect(() => {
    void store
      .refresh()
      .catch(logFailure('The installed packs are unknown'))
      .then(() => setAsked(true));
  }, [store]);
  return (
    <SettingsScaffold title={tr('词典语言包', 'Dictionary packs')} testId="dict-packs-page">
      {store.manifestError && (
        <AccountFormHint error text={dictErrorText(context, store.manifestError)} testId="dict-packs-load-error" />
      )}
      {dictPackLanguages.map((lang) => (
        <PackRow key={lang} store={store} pack={store.snapshot(lang)} hasAsked={hasAsked} />
      ))}
      <AccountFormHint
        text={tr(
          '英语使用内置词典。其他语言词包需联网下载，安装后可离线查词。',
          'English has a built-in dictionary. Connect to download other packs for offline lookup.',
        )}
      />
    </SettingsScaffold>
  );
}

interface PackRowProps {
  readonly store: DictPackStore;
  readonly pack: DictPackSnapshot;
  /** Until then a pack of which nothing is known is not called unavailable. */
  readonly hasAsked: boolean;
}

function PackRow({ store, pack, hasAsked }: PackRowProps) {
  const context = useViewContext();
  const { tr } = context;
  const { lang } = pack;
  const name = context.isEnglish ? bookLanguageName(lang, { english: true }) : pack.name;
  const action = packAction(pack);
  const actionLabels = { retry: tr('重试', 'Retry'), update: tr('更新', 'Update'), download: tr('下载', 'Download') };
  const remove = () =>
    store.delete(lang).catch((error: unknown) => {
      debugLog(`dict pack ${lang} was not deleted: ${describeError(error)}`);
      showVunaToast(context, tr('删除失败，请重试', 'Could not delete. Try again.'));
    });
  return (
    <AppCard radius={12} testId={`dict-pack-${lang}`}>
      <div className={styles.pack} role="group" aria-label={name}>
        <div>
          <h2>{name}</h2>
          <AccountFormHint text={hasAsked || pack.info || pack.installed ? packStatusText(context, pack) : '…'} />
        </div>
        {pack.downloading ? (
          <progress value={pack.progress || undefined} aria-label={name} data-testid={`dict-pack-progress-${lang}`} />
        ) : (
          <div className={styles.packButtons}>
            {action && (
              <FilledButton
                label={actionLabels[action]}
                testId={`dict-pack-${action}-${lang}`}
                onTap={() => store.download(lang)}
              />
            )}
            {pack.installed && (
              <SecondaryActionButton
                label={tr('删除', 'Delete')}
                danger
                testId={`dict-pack-delete-${lang}`}
                onTap={remove}
              />
            )}
          </div>
        )}
      </div>
    </AppCard>
  );
}
