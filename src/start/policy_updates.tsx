import { useEffect } from 'react';
import { CoreScope } from '../app/core_scope.ts';
import { showPolicyConsentUpdate } from '../app/routes.tsx';
import { SignInSetup } from '../data/sign_in/sign_in_setup.ts';
import { useViewContext } from '../ui/view_context.ts';

/** Lends sign-in and account changes the app's navigator, for asking about agreements that have changed. */
export function PolicyUpdates() {
  const context = useViewContext();
  useEffect(() => {
    SignInSetup.of(CoreScope.of(context).session).policyUpdatePresenter = async (required, check) =>
      context.mounted && showPolicyConsentUpdate(context, required, check);
  }, [context]);
  return null;
}
