/*
 * Shows the books of one ranking under a bar that chooses the language and the ranking. A
 * RankingsState holds both choices and the loaded books; the bar calls its selectLang and select,
 * and the rows show what its list then holds. ListEnd asks the list for more pages as the reader
 * scrolls.
 */
import { CoreScope } from '../../../app/core_scope.ts';
import { catalogHeading, catalogRankingSubtitle } from '../../../data/catalog/catalog_labels.ts';
import { bringIntoSight } from '../../../ui/lists/bring_into_sight.ts';
import { useFreshScroller } from '../../../ui/lists/use_fresh_scroller.ts';
import { WindowedRows } from '../../../ui/lists/windowed_rows.tsx';
import { PageScaffold } from '../../../ui/pages/page_scaffold.tsx';
import { WideBody } from '../../../ui/pages/wide_body.tsx';
import { useOwned } from '../../../ui/use_notifier.ts';
import { useViewContext } from '../../../ui/view_context.ts';
import { DiscoverBookRow } from '../discover_book_row.tsx';
import { DiscoverLangBar } from '../discover_lang_bar.tsx';
import { NothingYet } from '../nothing_yet.tsx';
import { Rank } from '../ranking_card.tsx';
import { ListEnd } from './list_end.tsx';
import styles from './lists.module.css';
import { RankingsState } from './rankings_state.ts';

export interface RankingsPageProps {
  readonly lang: string | undefined;
  readonly rankingKey: string | undefined;
}

export function RankingsPage({ lang, rankingKey }: RankingsPageProps) {
  const context = useViewContext();
  // The language and the key are only where the state begins; later choices live in the state, not
  // in the props.
  const state = useOwned(() => new RankingsState(CoreScope.of(context).catalogRepository, lang, rankingKey));
  const { list, rankings, selected } = state;
  const scroller = useFreshScroller(list.loaded);

  // The tabs appear from two rankings up, as a single one leaves nothing to choose. Comparing by
  // identity works because selected is found in that same rankings array. Only the selected tab
  // carries the ref, so React calls bringIntoSight when another tab becomes the selected one.
  const choices = (
    <WideBody maxWidth={720}>
      <DiscoverLangBar
        languages={state.languages}
        selected={state.lang}
        onSelect={(code) => void state.selectLang(code)}
        showAll
      />
      {rankings.length > 1 && (
        <div className={styles.tabs}>
          {rankings.map((ranking) => (
            <button
              key={ranking.key}
              ref={ranking === selected ? bringIntoSight : undefined}
              type="button"
              aria-pressed={ranking === selected}
              data-testid={`ranking-tab-${ranking.key}`}
              onClick={() => void state.select(ranking.key)}
            >
              {catalogHeading(context, ranking.title)}
            </button>
          ))}
        </div>
      )}
      {selected?.subtitle && <p className={styles.subtitle}>{catalogRankingSubtitle(context, selected.subtitle)}</p>}
    </WideBody>
  );

  // The placeholder needs a reason, loading or failure, besides the missing books: when the
  // service names no rankings and no key was asked for, nothing is loading and nothing has failed,
  // so the area stays empty. Retry runs the whole load, the rankings first and then the books.
  return (
    <PageScaffold
      title={context.tr('榜单', 'Rankings')}
      barBottom={choices}
      scroller={scroller}
      wide
      testId="nav-browse"
    >
      {!list.loaded && (state.loading || state.failed) && (
        <NothingYet loading={state.loading} onRetry={() => state.load()} />
      )}
      <WindowedRows items={list.items}>
        {({ rank, book }) => (
          <div key={book.id} className={styles.ranked}>
            <Rank rank={rank} />
            <DiscoverBookRow book={book} />
          </div>
        )}
      </WindowedRows>
      <ListEnd list={list} />
    </PageScaffold>
  );
}
