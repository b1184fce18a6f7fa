import type { Page } from '@playwright/test';

const unnamed =
  /^\s*- (button|link|textbox|searchbox|checkbox|radio|switch|slider|combobox|tab|menuitem|dialog)(?= \[|:|$)/gm;

/** What would keep somebody from using the screen: controls without a name, and whatever reaches beyond its sides. */
export async function barriersOn(page: Page): Promise<string[]> {
  const screen = page.locator('[data-route]:not([inert]), body').last();
  const [tree, tooWide] = await Promise.all([screen.ariaSnapshot(), screen.evaluate(overflowsOf)]);
  return [...[...tree.matchAll(unnamed)].map(([, role]) => `${role} without a name`), ...tooWide];
}

/** A column that scrolls must not also cut or scroll to the side; rows that are meant to do so scroll that way only. */
function overflowsOf(screen: Element): string[] {
  return [screen, ...screen.querySelectorAll('*')]
    .filter((box) => box.scrollWidth > box.clientWidth + 1 && getComputedStyle(box).overflowY === 'auto')
    .filter((box) => box.checkVisibility({ visibilityProperty: true }))
    .map((box) => `too wide: ${box.closest('[data-testid]')?.getAttribute('data-testid')}`);
}
