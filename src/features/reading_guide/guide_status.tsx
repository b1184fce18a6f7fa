import { useViewContext } from '../../ui/view_context.ts';
import type { GuideList, GuideNotice } from './guide_list.ts';
import { LoadStatus } from './load_status.tsx';

const notices: Readonly<Record<GuideNotice, readonly [chinese: string, english: string]>> = {
  unavailable: [
    '暂时无法获取阅读推荐，请检查网络后重试',
    "Couldn't load recommendations. Check your connection and try again.",
  ],
  stale: ['更新失败，正在查看本机保存的推荐', "Couldn't update. Showing saved recommendations."],
  saved: ['正在查看本机保存的推荐', 'Showing saved recommendations'],
  noBatch: ['暂时无法换一批，请重试', "Couldn't load more recommendations. Try again."],
};

export function GuideStatus({ list }: { readonly list: GuideList }) {
  const { tr } = useViewContext();
  const { loading, notice } = list;
  return (
    <LoadStatus
      loading={loading}
      notice={notice && tr(...notices[notice])}
      onRetry={() => void list.loadFirst()}
      testIdPrefix="guide"
    />
  );
}
