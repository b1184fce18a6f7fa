import { expect, test } from '@playwright/test';
import { storageCases } from '../src/platform/testing/storage_cases.ts';

for (const [index, { name, expected }] of storageCases.entries()) {
  test(`browser storage: ${name}`, async ({ page }) => {
    await page.goto('/e2e/pages/storage.html');
    await page.waitForFunction(() => 'runStorageCase' in window);
    expect(await page.evaluate((at) => window.runStorageCase(at), index)).toEqual(expected);
  });
}
