import { defineConfig } from '@playwright/test';

const port = Number(process.env['E2E_PORT'] ?? 4181);
const driverPort = port + 2000;

/** The WebDriver of WebKitGTK. The test runner only waits, compares and reports; it has no WebKit that runs on Debian's. */
export const driver = `http://127.0.0.1:${driverPort}`;

export default defineConfig({
  testDir: 'webkit',
  testMatch: 'journey.ts',
  // The devices' folders; another run empties `test-results` when it starts, and they would lose all that they keep.
  outputDir: `../node_modules/.cache/vuna/webkit-${port}`,
  preserveOutput: 'never',
  reporter: 'list',
  timeout: 300_000,
  expect: { timeout: 60_000 },
  retries: 1,
  // The driver knows one browser at a time.
  workers: 1,
  use: { baseURL: `http://localhost:${port}` },
  webServer: [
    {
      command: `node tools/serve_tests.mjs ${port}`,
      cwd: '..',
      // An address would be asked for through a company's proxy.
      port,
      reuseExistingServer: false,
      timeout: 120_000,
    },
    {
      command: `xvfb-run -a -s '-screen 0 1200x1200x24' WebKitWebDriver --port=${driverPort}`,
      port: driverPort,
      reuseExistingServer: false,
      // Lets the display clear up.
      gracefulShutdown: { signal: 'SIGTERM', timeout: 5000 },
    },
  ],
});
