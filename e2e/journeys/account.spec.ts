import { enterCode, loseReply, newPhone, openAccount, openSignIn, pasteCode, spaced } from '../testing/accounts.ts';
import { expect, startApp, storedTexts } from '../testing/app.ts';
import { importAndRead, leaveBook, tile } from '../testing/reading_screen.ts';
import { tapWord } from './in_the_book.ts';
import { inSettings, test } from './journey.ts';

inSettings('zh-light', () => {
  test('an account signs its second device out, and ends without a reply: its words go, the imported book stays', async ({
    traveller,
    context,
  }) => {
    const { page, see, tap, look, tr } = traveller;
    const phone = newPhone();
    const proveIdentity = async () => {
      await see('identity-phone').fill(spaced(phone));
      await pasteCode(page, 'identity-send-sms', 'identity-code');
      await look('identity');
    };
    await startApp(page);
    await openSignIn(page);
    await expect(see('login-phone-sms')).toBeVisible();
    await look('sign-in');
    await enterCode(page, phone);
    await expect(page.getByTestId('login-page')).toHaveCount(0);
    await look('signed-in');
    await tap('tab-read');
    await importAndRead(page, { name: 'A Long Story.txt', content: 'Lantern lantern lantern lantern. '.repeat(400) });
    await tapWord(page, 600);
    await expect.poll(() => storedTexts(page)).toContain('lantern');
    await page.keyboard.press('Escape');
    await leaveBook(page);

    const second = await context.browser()!.newPage();
    await startApp(second);
    await openSignIn(second);
    await enterCode(second, phone);
    await second.getByTestId('account-switch-confirm').tap();
    const secondName = second.getByTestId('me-account-entry');
    await expect(second.getByTestId('login-page')).toHaveCount(0);
    await expect(secondName).not.toContainText(tr('登录', 'Sign in'));

    await openAccount(page);
    const accountId = await page.getByText(/^\d{12,}$/).textContent();
    await look('account');
    await tap('login-devices-entry');
    const devices = see('login-devices-page').getByRole('group');
    const thisDevice = tr('本设备', 'This device');
    await expect(devices).toHaveCount(2);
    await look('devices');
    await devices.filter({ hasNotText: thisDevice }).getByRole('button').tap();
    await expect(see('device-sign-out-confirm-ok')).toBeVisible();
    await look('sign-out');
    await tap('device-sign-out-confirm-ok');
    await proveIdentity();
    await page.keyboard.press('Enter');
    await expect(devices).toHaveText([new RegExp(thisDevice)]);
    await second.reload();
    await second.getByTestId('tab-me').tap();
    await expect(secondName).toContainText(tr('登录', 'Sign in'));
    await expect(second.getByTestId('me-translation-stats')).toContainText('0');
    await look('second-device', second);
    await second.close();

    await tap('page-back', 'deletion-entry');
    await expect(see('deletion-assets')).toHaveText(tr('生词 1 条 · 书架 0 本', 'Vocabulary: 1 · Books: 0'));
    await expect(see('deletion-submit')).toBeDisabled();
    await look('deletion');
    await tap('deletion-ack', 'deletion-submit', 'deletion-confirm-ok');
    await proveIdentity();
    await loseReply(page, 'deletion');
    await page.keyboard.press('Enter');
    await expect(page.getByText(tr('账号已注销', 'Account deleted'))).toBeVisible();
    await expect(tile(page, 'A Long Story')).toBeVisible();
    await look('deleted');
    expect(await storedTexts(page)).not.toMatch(new RegExp(`lantern|${accountId}`));
  });
});
