import { showVunaToast } from '../../ui/layers/vuna_toast.tsx';
import { openLegalUrl } from '../../ui/pages/legal_pages.tsx';
import type { ViewContext } from '../../ui/view_context.ts';

export async function openLegal(context: ViewContext, address: URL): Promise<void> {
  if (!(await openLegalUrl(context, address)) && context.mounted) reportUnopenedLink(context);
}

export function reportUnopenedLink(context: ViewContext): void {
  showVunaToast(context, context.tr('无法打开链接', 'Could not open the link'));
}
