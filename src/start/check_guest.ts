import type { CoreScope } from '../app/core_scope.ts';
import { fetchMe } from '../data/session/account_calls.ts';

/**
 * The last run may have ended before it heard that its sign-up had made an account of the guest. The session leaves
 * that account when it asks for the profile, and must do so before anybody uses the account's shelf.
 */
export async function checkGuest({ session }: CoreScope): Promise<void> {
  await session.restore();
  if (session.status === 'guest') await fetchMe(session);
}
