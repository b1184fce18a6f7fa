import type { Page, Route } from '@playwright/test';
import { expect, startApp, top } from '../testing/app.ts';

/** Starts the catalogue edition for the first time and skips its questions. */
export async function startCatalog(page: Page): Promise<void> {
  await startApp(page);
  await page.getByTestId('onboarding-skip').click();
  await expect(page.getByTestId('onboarding-skip')).toBeHidden();
}

/** Matches a call such as "discover/home", whatever its query. */
export const call = (name: string) => (url: URL) => url.pathname === `/api/app/v1/${name}`;

export const reply = (data: unknown) => ({ json: { code: 0, message: 'ok', data } });

export const tap = (page: Page, key: string) => top(page).getByTestId(key).click();

/** Takes the next such call out of the service's hands: the test answers it, passes it on or loses it. */
export async function holdNext(page: Page, name: string, cause: () => Promise<unknown>): Promise<Route> {
  let arrive: ((route: Route) => void) | undefined;
  const held = new Promise<Route>((resolve) => (arrive = resolve));
  // The rule stays: when a page's last one goes, all held calls are let through.
  await page.route(call(name), async (route) => {
    if (!arrive) return route.fallback();
    arrive(route);
    arrive = undefined;
  });
  await cause();
  return held;
}
