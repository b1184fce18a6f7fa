import type { ResourceSource } from '../../../data/resource_sites/resource_source.ts';
import { appLifecycle } from '../../../platform/app_lifecycle.ts';
import { copyText } from '../../../platform/clipboard.ts';
import { openLink } from '../../../platform/open_link.ts';
import { showVunaToast } from '../../../ui/layers/vuna_toast.tsx';
import type { ViewContext } from '../../../ui/view_context.ts';

/** By then a site that was opened has covered the app, if it ever does. */
const coveredWithin = 1600;

/** Call it within the tap. A site that takes no search text in its address gets it by way of the clipboard. */
export async function openSite(context: ViewContext, site: ResourceSource, query: string): Promise<void> {
  const { tr } = context;
  // In this order and without waiting: the window uses up what the tap allows, and a later copy is refused.
  const copying = site.browse && query.trim() !== '' ? copyText(query.trim()) : undefined;
  if (!openLink(site.searchUri(query))) {
    showVunaToast(
      context,
      tr('无法打开网站，请使用外部浏览器重试', "Couldn't open the site. Try using an external browser."),
    );
  } else if (copying) {
    const text = (await copying)
      ? tr('已复制书名，请在原站粘贴搜索', "Title copied. Paste it into the site's search box.")
      : tr('无法复制书名，请在原站手动输入', "Couldn't copy the title. Enter it on the site.");
    toastUntilSeen(context, text);
  }
}

/** Shows the text now, and again on the reader's return where the site has covered it. */
function toastUntilSeen(context: ViewContext, text: string): void {
  const inSight = () => appLifecycle.value === 'resumed';
  const show = () => {
    if (context.mounted && inSight()) showVunaToast(context, text);
  };
  const stop = () => appLifecycle.removeListener(onReturn);
  const onReturn = () => {
    show();
    if (inSight()) stop();
  };
  show();
  appLifecycle.addListener(onReturn);
  setTimeout(() => inSight() && stop(), coveredWithin);
}
