/*
 * Follows the guest session from outside in two browser tests: one counts the sign-ins that reach
 * the service and searches storage and console for a token, the other cuts the service off before
 * the first load. Both reload the app and then wait for a quiet network, so that a late second
 * sign-in or a late error still counts.
 */
import { expect, startApp, storedTexts, test } from './testing/app.ts';

const guestSignIn = 'POST /api/app/v1/auth/guest';

test('after consent the app becomes a guest once, and its token can’t be read from storage', async ({
  page,
  serviceRequests,
}) => {
  const printed: string[] = [];
  page.on('console', (message) => printed.push(message.text()));
  await startApp(page);
  await expect.poll(serviceRequests).toContain(guestSignIn);
  // The reload waits until something with “reader-” is stored; coming sooner, it could cut off the
  // saving that the second start relies on.
  await expect.poll(() => storedTexts(page)).toContain('reader-');
  await page.reload();
  await expect(page.getByTestId('home-shell')).toBeVisible();
  await page.waitForLoadState('networkidle');
  expect((await serviceRequests()).filter((request) => request === guestSignIn)).toHaveLength(1);
  expect(`${await storedTexts(page)}${printed.join('\n')}`).not.toMatch(/vna_[\w-]{43}/);
});

test('with the service stopped from the start, the app opens and greets nobody with an error', async ({ page }) => {
  const errors: string[] = [];
  page.on('pageerror', (error) => errors.push(String(error)));
  // Set before startApp, so that the app's very first calls fail too.
  await page.route('**/api/**', (route) => route.abort());
  await startApp(page);
  await page.reload();
  await expect(page.getByTestId('home-shell')).toBeVisible();
  await page.waitForLoadState('networkidle');
  await expect(page.getByText(/error|failed|could not|couldn’t|network/i)).toHaveCount(0);
  await expect(page.getByRole('alert')).toHaveCount(0);
  expect(errors).toEqual([]);
});
