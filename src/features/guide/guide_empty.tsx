/*
 * Shows the guide's empty state: a text with optional controls below it. NoRecommendations picks
 * the text for a list and adds a button that leaves the next step to its caller through onShowAll.
 */
import type { ReactNode } from 'react';
import { TextButton } from '../../ui/controls/buttons.tsx';
import { useViewContext } from '../../ui/view_context.ts';
import styles from './guide.module.css';
import type { GuideList } from './guide_list.ts';

export function GuideEmpty({ text, children }: { readonly text: string; readonly children?: ReactNode }) {
  return (
    <div className={styles.empty}>
      <p data-testid="guide-empty">{text}</p>
      {children}
    </div>
  );
}

export function NoRecommendations({ list, onShowAll }: { readonly list: GuideList; readonly onShowAll: () => void }) {
  const { tr } = useViewContext();
  // Zero languages means that nothing is published. Without a publication the test is undefined
  // === 0, hence false, and the text about filters shows.
  const text =
    list.publication?.languages.length === 0
      ? tr('暂无已发布推荐，仍可自己搜索和导入', 'No recommendations yet. You can still search for or import books.')
      : tr('当前条件下暂无推荐，可查看全部或放宽筛选', 'No recommendations match these filters.');
  return (
    <GuideEmpty text={text}>
      <TextButton label={tr('查看全部推荐', 'View all recommendations')} onTap={onShowAll} testId="guide-show-all" />
    </GuideEmpty>
  );
}
