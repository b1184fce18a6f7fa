import { expect, test } from 'vitest';
import { englishApiErrorMessage, type ServiceError } from './api_error_message.ts';

test.each<[string, Partial<ServiceError>, string]>([
  ['an English message is the best there is', { message: 'Server is down', code: 10407 }, 'Server is down'],
  [
    'the changed account outranks its code',
    { name: 'SessionChangedException', code: 40101 },
    'The account changed. Try again.',
  ],
  [
    'the reason outranks the code',
    { reason: 'credential_local_save_pending', code: 10407 },
    'Could not save the updated sign-in credentials. Try again.',
  ],
  ['an unknown reason leaves the code', { reason: 'other', code: 42905 }, 'Too many requests. Try again later.'],
  ['a blank message tells nothing', { message: ' ', code: 1 }, 'Fallback'],
])('%s', (_, fields, text) => {
  expect(englishApiErrorMessage({ name: 'ApiException', code: 0, message: '出错了', ...fields }, 'Fallback')).toBe(
    text,
  );
});
