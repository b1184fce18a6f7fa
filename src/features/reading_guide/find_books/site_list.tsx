import { useId, useState } from 'react';
import type { ResourceSource } from '../../../data/resource_sites/resource_source.ts';
import { openLink } from '../../../platform/open_link.ts';
import { TextButton } from '../../../ui/controls/buttons.tsx';
import { Icon } from '../../../ui/controls/icons.tsx';
import { showVunaToast } from '../../../ui/layers/vuna_toast.tsx';
import { EmptyNote } from '../../../ui/pages/empty_note.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import { LoadStatus } from '../load_status.tsx';
import { RadioCard } from '../radio_card.tsx';
import styles from './find_books.module.css';
import type { FindBooksNotice, FindBooksState } from './find_books_state.ts';

const firstSites = 6;

const notices: Readonly<Record<FindBooksNotice, readonly [chinese: string, english: string]>> = {
  switchedOff: [
    '在线找书尚未启用，本地阅读和导入仍可使用',
    'Online book search is unavailable. You can still import and read local books.',
  ],
  unavailable: [
    '暂时无法获取资源站，请检查网络后重试',
    "Couldn't load book sites. Check your connection and try again.",
  ],
  stale: ['更新失败，正在使用本机保存的资源站清单', "Couldn't update. Showing saved book sites."],
  storedListInvalid: ['本机资源站缓存无效，正在重新获取', 'Saved book sites are invalid. Fetching them again.'],
  listNotStored: [
    '最新清单已加载，但无法保存到本机；下次打开需重新联网',
    'Updated book sites could not be saved for offline use.',
  ],
  siteNotStored: ['已切换资源站，但无法保存最近选择', "Site changed, but couldn't be saved."],
  regionalNotStored: ['显示已切换，但无法保存偏好，下次打开可能恢复默认', "Visibility changed, but couldn't be saved."],
};

export function SiteList({ state }: { readonly state: FindBooksState }) {
  const context = useViewContext();
  const { tr, isEnglish } = context;
  const [expanded, setExpanded] = useState(false);
  const group = useId();
  const { snapshot, visible, loading, notice } = state;
  const further = visible.length - firstSites;
  const attribution = snapshot?.attribution;

  const card = (site: ResourceSource) => {
    const [name, description] = [site.nameFor(isEnglish), site.descriptionFor(isEnglish)];
    const selected = site === state.selected;
    return (
      <RadioCard
        key={site.id}
        group={group}
        title={name}
        lines={[description, site.tagsFor(isEnglish).join(' · ')]}
        selected={selected}
        mark={
          <span className={selected ? styles.checked : styles.circle}>
            {selected && <Icon name="check" size={14} strokeWidth={3} />}
          </span>
        }
        onSelect={() => void state.select(site)}
        testId={`source-${site.id}`}
      />
    );
  };
  const openAttribution = (url: string) => {
    if (!openLink(url)) showVunaToast(context, tr('无法打开来源网站', "Couldn't open the source site."));
  };

  return (
    <>
      <h1 id={group}>{tr('选择资源站', 'Choose a book site')}</h1>
      <LoadStatus
        loading={loading}
        notice={notice && tr(...notices[notice])}
        onRetry={notice === 'switchedOff' ? undefined : () => void state.refresh()}
        testIdPrefix="resource"
      />
      <div className={styles.sites}>
        {!loading && snapshot && visible.length === 0 && (
          <EmptyNote
            text={
              snapshot.hasRegionalHidden
                ? tr(
                    '当前地区暂无默认资源站，可显示其他资源站',
                    'No default sites for this region. You can show additional sites.',
                  )
                : tr('暂无已上架资源站', 'No book sites are currently available.')
            }
            testId="resource-empty"
          />
        )}
        <div className={styles.cards} role="radiogroup" aria-labelledby={group}>
          {(expanded ? visible : visible.slice(0, firstSites)).map(card)}
        </div>
        {further > 0 && (
          <TextButton
            label={
              expanded
                ? tr('收起资源站', 'Show fewer sites')
                : tr(`更多资源站（${further}）`, `More sites (${further})`)
            }
            onTap={() => setExpanded(!expanded)}
            testId="resource-more"
          />
        )}
        {snapshot?.hasRegionalHidden && (
          <label className={styles.regional}>
            <span>
              {tr('显示其他资源站', 'Show additional sites')}
              <small>{tr('部分站点可能无法通过当前网络访问', 'Some sites may be unavailable on your network')}</small>
            </span>
            <input
              type="checkbox"
              checked={state.showRegional}
              data-testid="resource-regional"
              onChange={({ target }) => void state.setShowRegional(target.checked)}
            />
          </label>
        )}
        <div className={styles.notes}>
          {attribution && (
            <button
              type="button"
              className={styles.link}
              data-testid="resource-attribution"
              onClick={() => openAttribution(attribution.url)}
            >
              {attribution.label}
            </button>
          )}
          <p>
            {tr(
              '资源站独立运营，版权范围因地区而异',
              'Book sites are independent. Copyright availability varies by region.',
            )}
          </p>
          <p>
            {tr(
              '网站访问受网络环境影响。无法下载时，可尝试使用外部浏览器',
              'Site access depends on your network. If a download fails, try an external browser.',
            )}
          </p>
          <p>{tr('支持 EPUB、TXT', 'Supports EPUB and TXT')}</p>
        </div>
      </div>
    </>
  );
}
