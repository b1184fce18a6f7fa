/*
 * Builds the four menus over the search results: language, level, category and sort. Each one
 * reads its selected value from the state's filters and sends a choice back through applyFilter,
 * which merges that one key and searches anew. Nothing is stored here, so the list has to be built
 * again after every change of state.
 */
import type { LanguageContext } from '../../../common/app_language.ts';
import { catalogCategoryName, catalogLanguageName } from '../../../data/catalog/catalog_labels.ts';
import { defaultLanguages } from '../../../data/catalog/catalog_models.ts';
import { chipLabelFor, discoverLevels } from '../../../data/catalog/discover_level.ts';
import type { Filter } from '../../../ui/books/filter_menu.tsx';
import type { FilterOption } from '../../../ui/books/filter_panel.tsx';
import { type SearchFilters, type SearchState, unsetFilters } from './search_state.ts';

export function searchFilters(context: LanguageContext, state: SearchState): Filter[] {
  const { tr, isEnglish: english } = context;
  const filter = (id: keyof SearchFilters, name: string, options: readonly FilterOption[]): Filter => {
    const selected = state.filters[id];
    // Measured against unsetFilters and not against an empty string, because sort rests at
    // 'relevance'. With sort 'hot' the menu is active and reads "Popularity".
    const active = selected !== unsetFilters[id];
    // Falls back to the menu's name when no option has the selected value, as with a chosen
    // category while the categories are not loaded.
    const label = (active && options.find(({ value }) => value === selected)?.label) || name;
    return { id, label, active, options, selected, onSelect: (value) => state.applyFilter({ [id]: value }) };
  };
  // Its empty value equals the unset one of level and category, so picking it makes the menu
  // inactive again.
  const all = { value: '', label: tr('全部', 'All') };
  const relevance = tr('相关度', 'Relevance');
  return [
    filter('lang', tr('语言', 'Language'), [
      { value: '', label: tr('全部语言', 'All languages') },
      ...defaultLanguages.map((language) => ({ value: language.code, label: catalogLanguageName(context, language) })),
    ]),
    filter('level', tr('难度', 'Level'), [
      all,
      ...discoverLevels.map((level) => ({
        value: `${level.level}`,
        label: english && level.level === 2 ? 'B1 Pre-intermediate' : chipLabelFor(level, { english }),
      })),
    ]),
    filter('category', tr('分类', 'Categories'), [
      all,
      ...(state.categories.value ?? []).map(({ id, name }) => ({
        value: id,
        label: catalogCategoryName(context, name),
      })),
    ]),
    filter('sort', relevance, [
      { value: 'relevance', label: relevance },
      { value: 'hot', label: tr('热度', 'Popularity') },
      { value: 'rating', label: tr('推荐值', 'Recommendation rate') },
      { value: 'words', label: tr('字数', 'Word count') },
    ]),
  ];
}
