/*
 * Turns the filters of a GuideBrowseState into menu entries and passes each choice back to
 * state.filter. Nothing is kept here: what is selected is read from the state on each drawing. The
 * section decides the layout, as browsing by level takes the level out of the menu, shows it as
 * chips and adds sorting.
 */
import { guideLevels } from '../../../data/reading_guide/reading_guide_preferences.ts';
import { ChoiceChipsGrid } from '../../../ui/books/choice_chips_grid.tsx';
import { type Filter, FilterMenu } from '../../../ui/books/filter_menu.tsx';
import type { FilterOption } from '../../../ui/books/filter_panel.tsx';
import { useViewContext } from '../../../ui/view_context.ts';
import { guideCategoryName, guideLanguageOptions, guideLengthName, guideLevelLabel } from '../guide_labels.ts';
import type { GuideBrowseState, GuideFilters } from './guide_browse_state.ts';

/**
 * Keyed by the numbers in guideLevels, Chinese before English. A level added there needs a pair
 * here, or its chip has no name to show.
 */
const shortLevelNames = {
  1: ['起步', 'Starter'],
  2: ['渐入', 'Building'],
  3: ['进阶', 'Intermediate'],
  4: ['深入', 'Advanced'],
  5: ['探索', 'Literary'],
} as const;

/** The filters of a list of works. Where it is browsed by level, the levels stand in the open. */
export function BrowseFilters({ state }: { readonly state: GuideBrowseState }) {
  const context = useViewContext();
  const { tr } = context;
  const { filters, languageChoices } = state;
  const byLevel = state.section === 'levels';

  /** The first option is the filter switched off. */
  const filter = (name: keyof GuideFilters, label: string, options: readonly FilterOption[]): Filter => ({
    id: `guide-${name}`,
    label,
    options,
    active: filters[name] !== options[0]!.value,
    selected: filters[name],
    // Sends just the one field that changed, for example { level: '3' }.
    onSelect: (value) => state.filter({ [name]: value }),
  });
  // An array of one or none, so that it can be spread into the menu: without language choices the
  // filter is left out altogether.
  const language =
    languageChoices.length > 0
      ? [filter('language', tr('语言', 'Language'), guideLanguageOptions(context, languageChoices))]
      : [];
  // Filter values are strings, so level 3 is kept as '3'; the empty string means no limit.
  const level = filter('level', tr('难度', 'Level'), [
    { value: '', label: tr('不限难度', 'All levels') },
    ...guideLevels.map((value) => ({ value: String(value), label: guideLevelLabel(context, value) })),
  ]);
  // Until the list has its publication there are no categories, and the menu offers just the
  // option for all of them.
  const category = filter('category', byLevel ? tr('分类', 'Category') : tr('题材', 'Genre'), [
    { value: '', label: tr('全部分类', 'All categories') },
    ...(state.list.publication?.categories ?? []).map((one) => ({
      value: one.id,
      label: guideCategoryName(context, one),
    })),
  ]);
  const length = filter('length', tr('篇幅', 'Length'), [
    { value: '', label: tr('全部篇幅', 'All lengths') },
    ...(['short', 'medium', 'long'] as const).map((value) => ({ value, label: guideLengthName(context, value) })),
  ]);
  // Sorting has no empty value: 'recommended' stands first and so counts as switched off, while
  // 'popular' marks the filter as active.
  const sort = filter('sort', tr('排序', 'Sort'), [
    { value: 'recommended', label: tr('推荐顺序', 'Recommended') },
    { value: 'popular', label: tr('按热度', 'Most popular') },
    { value: 'easy', label: tr('由易到难', 'Easiest first') },
  ]);

  // The chips call the level filter's own onSelect, so they change the state exactly as the menu
  // entry does in the other sections.
  return (
    <>
      {byLevel && <GuideLevelSelector level={filters.level} onChange={level.onSelect} />}
      <FilterMenu
        filters={byLevel ? [category, ...language, length, sort] : [...language, level, category, length]}
        scrimTestId="guide-filter-scrim"
      />
    </>
  );
}

/**
 * The chips use 'all' where the filters use an empty string, and it is translated both ways here:
 * an empty level selects the 'all' chip, and tapping that chip reports an empty string. 'all' must
 * not get out into the state.
 */
function GuideLevelSelector({
  level,
  onChange,
}: {
  readonly level: string;
  readonly onChange: (level: string) => void;
}) {
  const context = useViewContext();
  const { tr } = context;
  return (
    <ChoiceChipsGrid
      label={tr('难度', 'Level')}
      items={[
        { value: 'all', label: tr('全部', 'All'), spokenLabel: tr('全部难度', 'All levels') },
        ...guideLevels.map((value) => ({
          value: String(value),
          label: `L${value} ${tr(shortLevelNames[value][0], shortLevelNames[value][1])}`,
          spokenLabel: guideLevelLabel(context, value),
        })),
      ]}
      columns={4}
      selected={level || 'all'}
      onSelect={(value) => onChange(value === 'all' ? '' : value)}
      testIdPrefix="guide-level-"
    />
  );
}
