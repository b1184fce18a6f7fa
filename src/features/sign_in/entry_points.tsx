import { CoreScope } from '../../app/core_scope.ts';
import { guestData } from '../../data/records/guest_data.ts';
import { fetchMe } from '../../data/session/account_calls.ts';
import type { SessionManager } from '../../data/session/session_manager.ts';
import type { AuthIntent, AuthOutcome } from '../../data/sign_in/auth_provider.ts';
import { hasConfirmedRegisteredSession, SignInSetup } from '../../data/sign_in/sign_in_setup.ts';
import type { ViewContext } from '../../ui/view_context.ts';
import { LoginPage, type LoginPageProps } from './login_page.tsx';
import { showGuestLearningLoginDialog } from './sign_in_dialogs.tsx';

export async function openLogin(context: ViewContext, page: LoginPageProps = {}): Promise<AuthOutcome> {
  return (await context.navigator.push<AuthOutcome>('/login', () => <LoginPage {...page} />)) ?? 'cancelled';
}

/** Sees that an account is signed in, through the sign-in page if need be. */
export async function ensureRegistered(context: ViewContext, intent: AuthIntent): Promise<AuthOutcome> {
  const { session } = CoreScope.of(context);
  if (!context.mounted || session.disposed) return 'cancelled';
  if (hasConfirmedRegisteredSession(session)) return 'success';
  const outcome = await navigateOnce(context, 'login', async () => {
    const warns = intent === 'profile' && hasGuestLearningDataSync(session);
    if (warns && !((await showGuestLearningLoginDialog(context)) && stillAsks(context))) return undefined;
    return openLogin(context);
  });
  return outcome === 'success' && session.status !== 'authed' ? 'unavailable' : (outcome ?? 'cancelled');
}

/**
 * Sees that an account with a verified phone is signed in. `bindPhone` shows the page that binds one, and gives true
 * when it has.
 */
export async function ensureVerifiedPhone(
  context: ViewContext,
  bindPhone: () => Promise<boolean | undefined>,
): Promise<AuthOutcome> {
  const { session } = CoreScope.of(context);
  const wasSignedIn = hasConfirmedRegisteredSession(session);
  const outcome = await ensureRegistered(context, 'review');
  if (outcome !== 'success' || !context.mounted) return outcome;
  const { scope } = session;
  if ((await fetchMe(session)).phoneVerified) return wasSignedIn ? 'success' : 'requiresConfirmation';
  if (!(await navigateOnce(context, 'phoneBinding', bindPhone)) || !scope.isCurrent(session)) return 'cancelled';
  return (await fetchMe(session)).phoneVerified ? 'requiresConfirmation' : 'unavailable';
}

function hasGuestLearningDataSync(session: SessionManager): boolean {
  const isGuest = session.status === 'guest' || (session.readerBootstrap && !session.tokens);
  return isGuest && guestData.has(session.localScope.userId);
}

/** Only the first caller gets a page and its result, and only while its own screen is the topmost. */
async function navigateOnce<T>(
  context: ViewContext,
  name: 'login' | 'phoneBinding',
  navigate: () => Promise<T>,
): Promise<T | undefined> {
  const { navigations } = SignInSetup.of(CoreScope.of(context).session);
  if (navigations.has(name)) return void (await navigations.get(name));
  if (!stillAsks(context)) return undefined;
  const navigation = navigate().finally(() => navigations.delete(name));
  navigations.set(name, navigation);
  const result = await navigation;
  return stillAsks(context) ? result : undefined;
}

function stillAsks(context: ViewContext): boolean {
  return context.mounted && context.isTopRoute && !CoreScope.of(context).session.disposed;
}
