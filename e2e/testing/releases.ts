import type { BrowserContext } from '@playwright/test';

export const downloadUrl = 'https://download.vuna.test/38';

/** Has the service tell this browser alone of the build after the one that the tests run. */
export async function announceRelease(context: BrowserContext, { forced }: { forced: boolean }): Promise<void> {
  const latest = { version_name: '0.2.0', build_number: 38, download_url: downloadUrl, release_notes: '更快\n更稳' };
  await context.route('**/app/release?*build=37', (route) =>
    route.fulfill({ json: { code: 0, data: { latest, update_available: true, force_update: forced } } }),
  );
  await context.route(downloadUrl, (route) => route.fulfill({ body: 'The download' }));
}
