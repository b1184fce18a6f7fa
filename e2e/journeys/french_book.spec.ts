import type { Page } from '@playwright/test';
import { expect, startApp } from '../testing/app.ts';
import { chooseFile, showBars } from '../testing/reading_screen.ts';
import { settle, tale, tapSentence, tapWord } from './in_the_book.ts';
import { inSettings, test } from './journey.ts';

/**
 * A browser without a screen has no voice. Gives it an iPhone's, which comes some time after it was asked for and speaks
 * only within a tap, and the list of what that has said.
 */
async function lendVoice(page: Page): Promise<readonly string[]> {
  const said: string[] = [];
  await page.exposeFunction('say', (text: string) => said.push(text));
  await page.addInitScript(() => {
    let voices: SpeechSynthesisVoice[] = [];
    let isTapped = false;
    const arrive = () => {
      voices = [{ lang: 'fr-FR', localService: true } as SpeechSynthesisVoice];
      speechSynthesis.dispatchEvent(new Event('voiceschanged'));
    };
    speechSynthesis.getVoices = () => {
      if (voices.length === 0) setTimeout(arrive, 100);
      return voices;
    };
    const tap = () => {
      isTapped = true;
      setTimeout(() => (isTapped = false));
    };
    addEventListener('click', tap, true);
    Object.defineProperty(SpeechSynthesisUtterance.prototype, 'voice', { writable: true });
    speechSynthesis.speak = (utterance) => {
      if (isTapped) void Reflect.get(window, 'say')(`${utterance.lang}: ${utterance.text}`);
      for (const type of ['start', 'end']) utterance.dispatchEvent(new Event(type));
    };
  });
  return said;
}

inSettings('zh-dark', () => {
  test('a French book gets its dictionary; a sentence is translated, read aloud, saved and analysed, and leads on', async ({
    traveller,
  }) => {
    const { page, see, tap, look, tr } = traveller;
    const said = await lendVoice(page);
    await startApp(page);
    await chooseFile(page, { name: 'La Barbe bleue.txt', content: tale('barbe_bleue') });
    await expect(see('import-language')).toHaveValue('fr');
    await look('import');
    await tap('import-confirm');
    await settle(page);
    await expect(see('dict-pack-prompt')).toContainText(tr('法语', 'French'));
    await look('offer');
    await tap('dict-pack-download');
    await expect(see('dict-pack-prompt')).toHaveCount(0);

    await tapWord(page, 300);
    await expect(see('local-dict-translation')).toContainText(/\p{Script=Han}/u, { timeout: 20_000 });
    await look('word');
    await page.goBack();

    await tapSentence(page, 400);
    await expect(see('sentence-translation')).toHaveAttribute('data-state', 'done');
    const translation = (await see('sentence-translation').textContent())!;
    expect(translation).toMatch(/^逐词：.*\p{Script=Han}/u);
    await look('sentence');
    await tap('sentence-tts');
    await expect.poll(() => said).toEqual([expect.stringMatching(/^fr-FR: ./)]);
    const sentence = said[0]!.slice('fr-FR: '.length);
    await expect(see('reader-text')).toContainText(sentence);
    await see('vocab-save').press('Space');
    await expect(page.getByText(tr('已收藏摘录', 'Excerpt saved'))).toBeVisible();
    await expect(see('vocab-saved')).toBeDisabled();
    // Or the next key would turn the page under the card.
    await expect(see('vocab-saved')).toBeFocused();

    await tap('sentence-analyze');
    await expect(see('analysis-sentence')).toHaveText(sentence);
    await expect(see('analysis-translation')).toHaveText(translation);
    await expect(see('analysis-token-0')).toContainText(/\p{L}+/u.exec(sentence)![0]);
    await expect(see('sentence-nav-item-0')).toContainText(/\d+\/\d+/);
    await look('analysis');
    await tap('sentence-nav-item-0');
    await expect(page.getByTestId('analysis-sheet')).toBeHidden();
    await expect(page.getByTestId('reader-translation-card')).toBeHidden();

    await showBars(page);
    await tap('chrome-notes');
    await expect(see(/^notes-sentence-/)).toContainText([sentence]);
    await look('excerpt');
  });
});
