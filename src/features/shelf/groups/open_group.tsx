import { lazyPage } from '../../../app/lazy_page.tsx';
import type { ViewContext } from '../../../ui/view_context.ts';

const ShelfGroupPage = lazyPage(async () => (await import('./shelf_group_page.tsx')).ShelfGroupPage);

export function openGroup({ navigator }: ViewContext, groupId: string): void {
  void navigator.push('/shelf-group', () => <ShelfGroupPage groupId={groupId} />);
}
