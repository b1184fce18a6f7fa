import { expect } from '../testing/app.ts';
import { leaveBook, readThrough, showBars, tile } from '../testing/reading_screen.ts';
import { settle, swipeOn, tapWord } from './in_the_book.ts';
import { inSettings, test } from './journey.ts';

inSettings('zh-light', () => {
  test('a newcomer agrees, reads the user guide to its end, and finds a word of it on the learning page', async ({
    traveller,
  }) => {
    const { page, see, tap, look, tr } = traveller;
    await page.goto('/');
    await expect(page.getByTestId('privacy-card')).toBeVisible();
    await look('agreements');
    await page.getByTestId('privacy-card').getByText(tr('隐私政策', 'Privacy Policy')).last().tap();
    await expect(see('legal-page').frameLocator('iframe').getByRole('paragraph').first()).toBeVisible();
    await look('privacy-policy');
    await tap('page-back', 'privacy-accept');
    await expect(tile(page, 'Vuna').locator('canvas')).toBeVisible();
    await look('shelf');
    await tap('tab-learning');
    await expect(see('learning-page')).toContainText(tr('暂无数据', 'No data yet'));
    await look('nothing-learnt');

    await tap('tab-read');
    await tile(page, 'Vuna').tap();
    await settle(page);
    await look('title');
    await swipeOn(page);
    await showBars(page);
    await look('bars');
    await tap('chrome-toc');
    await expect(page.getByTestId('toc-panel')).toContainText('Welcome');
    await look('contents');
    await page.getByTestId('toc-panel').getByText('Welcome').tap();
    await expect(see('reader-text')).toContainText('This little book');
    await page.keyboard.press('Escape');

    await tapWord(page, 300);
    const word = (await see('word-card-word').textContent())!;
    await expect(see('ai-polish-body')).toHaveAttribute('data-state', 'done');
    const meaning = (await see('ai-polish-body').textContent())!;
    expect(meaning).toMatch(/\p{Script=Han}/u);
    await expect(see('local-dict-translation')).toContainText(meaning);
    await look('word');
    await page.goBack();
    await settle(page);

    await readThrough(page);
    await expect(see('reader-end-detail-page')).toContainText(tr('读完', 'Finished'));
    await look('end');
    await page.goBack();
    await expect(see('reader-text')).toContainText('Start with that one.');
    await leaveBook(page);
    await expect(tile(page, 'Vuna')).toContainText(tr('读完', 'Finished'));

    await page.reload();
    await tap('tab-learning');
    await expect(see(/^learning-book-completed-/)).toBeVisible();
    await look('overview');
    await see('learning-page').getByRole('tab').last().tap();
    await expect(see(/^vocab-entry-/)).toContainText([word], { ignoreCase: true });
    await expect(see(/^vocab-entry-/)).toBeInViewport({ ratio: 1 });
    await look('words');
    await tap('tab-me');
    await expect(see('me-translation-stats')).toContainText('1');
    await look('me');
  });
});
