import type { LanguageContext } from '../../common/app_language.ts';
import { bookLanguageName, namedBookLanguages } from '../../common/book_language.ts';
import { LearningFilterButton } from '../../ui/controls/learning_filter_button.tsx';
import { useViewContext } from '../../ui/view_context.ts';

export interface LanguageFilterProps {
  readonly keyPrefix: string;
  /** Those that occur; the ones that have a name are offered in any case. */
  readonly languages: Iterable<string>;
  /** None for all; empty for what has no language. */
  readonly value: string | undefined;
  readonly onSelected: (language: string | undefined) => void;
}

export function LanguageFilter({ keyPrefix, languages, value, onSelected }: LanguageFilterProps) {
  const context = useViewContext();
  const labelOf = (code: string | undefined) =>
    code === undefined ? context.tr('全部语言', 'All languages') : languageLabel(context, code);
  const codes = new Set([undefined, ...namedBookLanguages, ...languages]);
  return (
    <LearningFilterButton
      buttonKey={`${keyPrefix}-filter`}
      title={context.tr('选择语言', 'Choose a language')}
      label={labelOf(value)}
      value={value}
      options={Array.from(codes, (code) => ({
        value: code,
        label: labelOf(code),
        key: `${keyPrefix}-${code ?? 'all'}`,
      }))}
      onSelected={onSelected}
    />
  );
}

export function languageLabel({ tr, isEnglish: english }: LanguageContext, code: string): string {
  return bookLanguageName(code, { english }) || tr('语种未知', 'Unknown language');
}
