import { expect, test, vi } from 'vitest';

test('a build for iPhones is one for the service too, and may sign in with Apple', async () => {
  vi.stubEnv('VITE_PLATFORM', 'ios');
  // What the build fixes is read as the modules load.
  const { startServices } = await import('./testing/app_in_tests.ts');
  const { LoginCoordinator } = await import('../data/sign_in/login_coordinator.ts');
  const { scope } = await startServices('reader');
  const capabilities = await LoginCoordinator.forSession(scope.session).loadCapabilities();
  expect(capabilities.provider('apple').enabled).toBe(true);
});
