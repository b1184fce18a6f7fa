/*
 * Taps buttons twice, at gaps from 40 to 220, and checks which page is on top after each pair. The
 * later steps go back just once, so a page opened twice would stop them.
 */
import { expect, test, top } from '../testing/app.ts';
import { tapTwice } from '../testing/touch.ts';
import { startCatalog, tap } from './catalog.ts';

test('a double tap opens one page of the catalogue, and its sheet opens and closes once', async ({ page }) => {
  await page.clock.install();
  await startCatalog(page);
  const expectOne = async (button: string | RegExp, gap: number, leadsTo: string | RegExp) => {
    const touched = await tapTwice(top(page).getByTestId(button).first(), gap);
    // Both taps must have hit the button, or a single page would prove nothing.
    expect(touched).toEqual([expect.stringMatching(button), expect.stringMatching(button)]);
    await expect(top(page)).toHaveAttribute('data-route', leadsTo);
  };
  await expectOne('home-level-pill', 130, 'discover-onboarding');
  await expectOne('onboarding-submit', 220, '/');
  await expectOne(/^book-tile/, 40, /^\/book\//);
  await page.goBack();
  await tap(page, 'search-bar');
  await page.getByTestId('search-input').fill('a');
  await page.keyboard.press('Enter');
  await expectOne(/^search-result-book-/, 220, /^\/book\//);
});
