import { enterCode, newPhone } from '../testing/accounts.ts';
import { expect, startApp } from '../testing/app.ts';
import { leaveBook, openFromShelf, readThrough } from '../testing/reading_screen.ts';
import { longPress } from '../testing/touch.ts';
import { settle } from './in_the_book.ts';
import { inSettings, test } from './journey.ts';

test.use({ serviceWorkers: 'allow' });

inSettings('en-light', () => {
  test('a newcomer finds a book, reads it through and rates it; has it without a network, groups it and removes it', async ({
    traveller,
    context,
  }) => {
    const { page, see, tap, look, tr } = traveller;
    await startApp(page);
    await tap('onboarding-level-en-2');
    await look('questions');
    await tap('onboarding-submit');
    await expect(see('home-recommend')).toBeVisible();
    await look('home');
    await tap('search-bar');
    await expect(see('search-hot-1')).toBeVisible();
    await look('search');
    await see('search-input').fill('stone soup');
    await page.keyboard.press('Enter');
    await expect(see('search-result-book-102')).toBeVisible();
    await look('results');
    await tap('search-result-book-102');
    await expect(see('detail-stats')).toContainText(tr(/\d+ ?词/, /\d+ words/));
    await expect(see('detail-rate-good')).toBeDisabled();
    await look('book');
    await tap('detail-add-shelf');
    await expect(see('detail-add-shelf')).toHaveText(tr('移出书架', 'Remove from bookshelf'));
    await tap('detail-read');
    await settle(page);
    await look('text');
    await readThrough(page);

    await tap('chrome-back');
    await expect(see('detail-rate-good')).toBeVisible();
    await look('rating');
    await tap('detail-rate-good');
    await enterCode(page, newPhone());
    await expect(
      page.getByText(tr('账号已验证，请再次选择评价', 'Account verified. Select your rating again.')),
    ).toBeVisible();
    await tap('chrome-back');
    await expect(page.getByTestId('reader')).toHaveCount(0);
    await expect(see('detail-read')).toHaveText(tr(/继续阅读 \d+%/, /Continue reading · \d+%/));
    await tap('detail-rate-good');
    await expect(see('detail-rate-good')).toHaveAttribute('aria-pressed', 'true');
    await look('rated');

    await page.waitForFunction(() => navigator.serviceWorker.controller !== null);
    await context.setOffline(true);
    await page.reload();
    await expect(see('home-continue')).toContainText('100%');
    await tap('tab-shelf');
    const book = see(/^shelf-tile-/).filter({ hasText: 'Stone Soup' });
    await expect(book).toContainText(tr('读完', 'Finished'));
    await look('shelf');
    await openFromShelf(page, 'Stone Soup');
    await settle(page);
    await leaveBook(page);

    await context.setOffline(false);
    await tap('shelf-select');
    await book.tap();
    await look('selected');
    await tap('shelf-action-group', 'group-new');
    await see('group-name').fill('Tales');
    await look('new-group');
    await tap('group-name-confirm');
    const group = see(/^shelf-group-tile-/);
    await expect(group).toContainText(tr('Tales1 本', 'Tales1 book'));
    await expect(book).toHaveCount(0);
    await look('grouped');
    await group.tap();
    await longPress(book);
    await look('group');
    await tap('shelf-action-remove');
    await expect(page.getByText(tr('已移出书架', 'Removed from bookshelf'))).toBeVisible();
    await look('removed');
    await page.reload();
    await tap('tab-shelf');
    await expect(group).toContainText(tr('Tales0 本', 'Tales0 books'));
    await expect(book).toHaveCount(0);
  });
});
