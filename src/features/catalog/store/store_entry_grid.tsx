/*
 * Draws a button for each entry of the store and hands a tap to openBrowse. The served entries
 * decide which buttons there are and in what order. The built-in table stands in for them when
 * none were served; otherwise it lends an entry with the same key its English label, icon and
 * query.
 */
import { openBrowse } from '../../../app/routes.tsx';
import type { BrowseQuery } from '../../../data/catalog/browse_query.ts';
import type { DiscoverStoreEntry } from '../../../data/catalog/catalog_models.ts';
import { Icon, type IconName } from '../../../ui/controls/icons.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import styles from './store.module.css';

interface KnownEntry extends DiscoverStoreEntry {
  readonly english: string;
  readonly icon: IconName;
  readonly query: BrowseQuery;
}

const knownEntries: readonly KnownEntry[] = [
  { key: 'category', title: '分类', english: 'Categories', icon: 'grid', query: { title: '分类' } },
  { key: 'level', title: '分级', english: 'Levels', icon: 'signal', query: { title: '分级阅读' } },
  { key: 'ranking', title: '榜单', english: 'Rankings', icon: 'trophy', query: { title: '榜单' } },
  { key: 'collection', title: '书单', english: 'Book lists', icon: 'bookmark', query: { title: '书单' } },
  { key: 'author', title: '作者', english: 'Authors', icon: 'person', query: { title: '作者' } },
  { key: 'new', title: '新书', english: 'New books', icon: 'sparkle', query: { title: '新书上架', sort: 'new' } },
];

export interface StoreEntryGridProps {
  readonly entries: readonly DiscoverStoreEntry[];
  readonly lang: string | undefined;
}

export function StoreEntryGrid({ entries, lang }: StoreEntryGridProps) {
  const context = useViewContext();
  return (
    <div className={styles.entries}>
      {(entries.length > 0 ? entries : knownEntries).map(({ key, title }) => {
        // A key that the table lacks still gets a button: the book icon, its own title in both
        // languages, and a query of title and lang alone. For a known key the table's query is
        // spread last, so its title wins: "level" browses as 分级阅读 even if the button says 分级.
        const known = knownEntries.find((entry) => entry.key === key);
        return (
          <button
            key={key}
            type="button"
            data-testid={`store-entry-${key}`}
            onClick={() => void openBrowse(context, { title, lang, ...known?.query })}
          >
            <Icon name={known?.icon ?? 'book'} />
            {context.tr(title, known?.english ?? title)}
          </button>
        );
      })}
    </div>
  );
}
