/*
 * Builds the controls that narrow a list of books: grids of chips on top and a menu of filters
 * below. They keep no state of their own. What is selected is read from the BrowseState, and a tap
 * goes back through state.change with the one filter that changed. The mode of the list decides
 * which filters are offered.
 */
import type { LanguageContext } from '../../../common/app_language.ts';
import type { BrowseMode } from '../../../data/catalog/browse_query.ts';
import { catalogCategoryName, catalogLanguageName } from '../../../data/catalog/catalog_labels.ts';
import type { DiscoverCategory } from '../../../data/catalog/catalog_models.ts';
import { chipLabelFor, discoverLevels } from '../../../data/catalog/discover_level.ts';
import { ChoiceChipsGrid } from '../../../ui/books/choice_chips_grid.tsx';
import { type Filter, FilterMenu } from '../../../ui/books/filter_menu.tsx';
import type { FilterOption } from '../../../ui/books/filter_panel.tsx';
import { WideBody } from '../../../ui/pages/wide_body.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import type { BrowseFilters, BrowseState } from './browse_state.ts';

/**
 * An id is also the key of its filter, which lets filterOf read and change the filter by id.
 */
type FilterId = keyof BrowseFilters;

/**
 * The menu leaves out what a mode settles elsewhere: a level list has its levels as chips, and a
 * list of new books has no choice of sort. The language isn't here because it depends on the
 * loaded list.
 */
const tabsOf: Readonly<Record<BrowseMode, readonly FilterId[]>> = {
  category: ['level', 'words', 'sort'],
  level: ['category', 'words', 'sort'],
  newBooks: ['level', 'category', 'words'],
  author: ['level', 'sort'],
};

/** The chips and the filter bar of a list of books. */
export function BrowseFilterBar({ state }: { readonly state: BrowseState }) {
  const context = useViewContext();
  const { tr } = context;
  const { mode, filters, branch, languages } = state;
  // A choice of language makes sense from two on; with one or none the tab is left out.
  const tabs = languages.length > 1 ? [...tabsOf[mode], 'lang' as const] : tabsOf[mode];
  // The level chips have no "all", so a tap there moves from one level to another. In the category
  // chips "all" stands for branch.whole: if the whole is children and its parts are fable and
  // fairy_tale, the filter children lights "all", and a tap on "all" sets children again.
  return (
    <>
      <WideBody maxWidth={720}>
        {mode === 'level' && (
          <ChoiceChipsGrid
            label={tr('难度', 'Level')}
            items={levelOptions(context)}
            columns={4}
            selected={filters.level}
            onSelect={(level) => void state.change({ level })}
          />
        )}
        {branch && (
          <ChoiceChipsGrid
            label={tr('分类', 'Category')}
            items={categoryOptions(context, branch.parts)}
            columns={4}
            selected={filters.category === branch.whole ? 'all' : filters.category}
            onSelect={(value) => void state.change({ category: value === 'all' ? branch.whole : value })}
          />
        )}
      </WideBody>
      <FilterMenu filters={tabs.map((id) => filterOf(context, state, id))} />
    </>
  );
}

/**
 * Turns one filter into a menu entry whose label shows the choice made.
 */
function filterOf(context: LanguageContext, state: BrowseState, id: FilterId): Filter {
  const [name, options] = nameAndOptions(context, state, id);
  const selected = state.filters[id];
  // The first option is the neutral one, so the order in nameAndOptions decides what counts as
  // active.
  const active = selected !== options[0]!.value;
  // With words at "l" the tab reads "Over 100,000 words"; at "all" it reads "Word count". A
  // selected value that has no option also falls back to the name.
  const label = (active && options.find(({ value }) => value === selected)?.label) || name;
  return { id, label, active, options, selected, onSelect: (value) => void state.change({ [id]: value }) };
}

/** The first option is the one that doesn't filter. */
function nameAndOptions(context: LanguageContext, state: BrowseState, id: FilterId): [string, FilterOption[]] {
  const { tr } = context;
  const option = (value: string, chinese: string, english: string) => ({ value, label: tr(chinese, english) });
  switch (id) {
    case 'level':
      // levelOptions has no neutral entry, so "all" is put in front here.
      return [tr('难度', 'Level'), [option('all', '全部', 'All'), ...levelOptions(context)]];
    case 'category':
      // The menu offers the root categories, while the chips offer the parts of a branch.
      return [tr('分类', 'Category'), categoryOptions(context, state.roots)];
    case 'words':
      return [
        tr('字数', 'Word count'),
        [
          option('all', '全部', 'All'),
          option('s', '3 万词以内', 'Under 30,000 words'),
          option('m', '3–10 万词', '30,000–100,000 words'),
          option('l', '10 万词以上', 'Over 100,000 words'),
        ],
      ];
    // A list always has some order, so there is no "all"; "hot" comes first and thereby counts as
    // not filtering.
    case 'sort':
      return [
        tr('排序', 'Sort'),
        [
          option('hot', '按热度', 'Most popular'),
          option('rating', '按推荐值', 'By recommendation rate'),
          option('readers', '按阅读人数', 'By reader count'),
          option('published', '按出版时间', 'By publication date'),
          option('level', '按难度（由易到难）', 'Easiest first'),
        ],
      ];
    case 'lang':
      return [
        tr('语言', 'Language'),
        [
          option('all', '全部语言', 'All languages'),
          ...state.languages.map((language) => ({
            value: language.code,
            label: catalogLanguageName(context, language),
          })),
        ],
      ];
  }
}

/**
 * Filter values are strings, so level 3 becomes "3".
 */
function levelOptions({ isEnglish }: LanguageContext): FilterOption[] {
  return discoverLevels.map((entry) => ({
    value: `${entry.level}`,
    label: chipLabelFor(entry, { english: isEnglish }),
  }));
}

/**
 * "all" must stay first: the menu takes it as neutral, and the chips translate it to the whole
 * branch.
 */
function categoryOptions(context: LanguageContext, categories: readonly DiscoverCategory[]): FilterOption[] {
  return [
    { value: 'all', label: context.tr('全部', 'All') },
    ...categories.map(({ id, name }) => ({ value: id, label: catalogCategoryName(context, name) })),
  ];
}
