/*
 * Stands in for the works when a batch is empty, with a button that runs the caller's `onShowAll`.
 */
import { TextButton } from '../../ui/controls/buttons.tsx';
import { EmptyNote } from '../../ui/pages/empty_note.tsx';
import { useViewContext } from '../../ui/view_context.ts';
import type { GuideList } from './guide_list.ts';

export function NoRecommendations({ list, onShowAll }: { readonly list: GuideList; readonly onShowAll: () => void }) {
  const { tr } = useViewContext();
  // Only a known publication without languages gets the first text; while it is undefined the
  // comparison is false and the text about filters shows.
  const text =
    list.publication?.languages.length === 0
      ? tr('暂无已发布推荐，仍可自己搜索和导入', 'No recommendations yet. You can still search for or import books.')
      : tr('当前条件下暂无推荐，可查看全部或放宽筛选', 'No recommendations match these filters.');
  return (
    <EmptyNote testId="guide-empty" text={text}>
      <TextButton label={tr('查看全部推荐', 'View all recommendations')} onTap={onShowAll} testId="guide-show-all" />
    </EmptyNote>
  );
}
