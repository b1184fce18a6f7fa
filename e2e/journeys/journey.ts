import { basename } from 'node:path';
import type { Locator, Page, PlaywrightTestOptions } from '@playwright/test';
import { test as base, expect, top } from '../testing/app.ts';
import { barriersOn } from '../testing/barriers.ts';

interface Setting extends Pick<PlaywrightTestOptions, 'colorScheme'> {
  readonly locale: 'zh-CN' | 'en-US';
  readonly viewport?: { readonly width: number; readonly height: number };
  /** How many times slower the page's thread runs. */
  readonly slowdown?: number;
}

const settings = {
  'zh-light': { locale: 'zh-CN', colorScheme: 'light' },
  'zh-dark': { locale: 'zh-CN', colorScheme: 'dark' },
  'en-light': { locale: 'en-US', colorScheme: 'light' },
  'en-dark': { locale: 'en-US', colorScheme: 'dark' },
  wide: { locale: 'en-US', colorScheme: 'light', viewport: { width: 1024, height: 768 } },
  slowed: { locale: 'zh-CN', colorScheme: 'light', slowdown: 4 },
} as const satisfies Record<string, Setting>;

/** `JOURNEYS=all npm run e2e -- e2e/journeys` walks each in every setting, and leaves its screens in test-results/journeys. */
const walksAll = process.env['JOURNEYS'] === 'all';

/** The person on a journey, with the device in their hand. */
class Traveller {
  private _page!: Page;
  private _screens = 0;

  constructor(
    private readonly _setting: Setting,
    private readonly _album: string,
  ) {}

  get page(): Page {
    return this._page;
  }

  async takeUp(page: Page): Promise<void> {
    this._page = page;
    const { slowdown: rate } = this._setting;
    if (rate) await (await page.context().newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate });
  }

  readonly tr = <Text>(zh: Text, en: Text): Text => (this._setting.locale === 'zh-CN' ? zh : en);

  readonly see = (key: string | RegExp): Locator => top(this._page).getByTestId(key);

  readonly tap = async (...keys: string[]): Promise<void> => {
    for (const key of keys) await this.see(key).tap();
  };

  /** A screen that is worth a person's look; it has to serve everybody. */
  readonly look = async (name: string, page = this._page): Promise<void> => {
    await expect.poll(() => barriersOn(page), { message: `Barriers on "${name}"` }).toEqual([]);
    if (!walksAll) return;
    await page.evaluate(() => document.fonts.ready);
    const number = String(++this._screens).padStart(2, '0');
    await page.screenshot({ path: `${this._album}/${number}-${name}.png`, animations: 'disabled' });
  };
}

export const test = base.extend<{ setting: keyof typeof settings; traveller: Traveller }>({
  setting: ['en-light', { option: true }],
  traveller: async ({ page, setting }, provide, info) => {
    info.slow();
    const album = `test-results/journeys/${basename(info.file, '.spec.ts')}/${setting}`;
    const traveller = new Traveller(settings[setting], album);
    await traveller.takeUp(page);
    await provide(traveller);
  },
});

/** Declares a test for each setting of this run; an ordinary run has only the `usual` one. */
export function inSettings(usual: keyof typeof settings, declare: () => void): void {
  for (const setting of walksAll ? (Object.keys(settings) as (typeof usual)[]) : [usual]) {
    test.describe(setting, () => {
      const { locale, colorScheme, viewport }: Setting = settings[setting];
      test.use({ setting, locale, colorScheme, ...(viewport && { viewport }) });
      declare();
    });
  }
}
