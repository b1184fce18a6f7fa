import { useEffect } from 'react';
import { showAppUpdateDialog } from '../app/routes.tsx';
import { logFailure } from '../common/debug_log.ts';
import type { AppUpdateController } from '../data/update/app_update_controller.ts';
import { useViewContext } from '../ui/view_context.ts';

/** Stops the app at its start when the service no longer supports this build. */
export function AppUpdateHost({ controller }: { readonly controller: AppUpdateController }) {
  const { navigator } = useViewContext();
  useEffect(() => {
    controller
      .startupCheck()
      .then((release) => release && showAppUpdateDialog({ navigator }, release, { forced: true }))
      .catch(logFailure('The update was not shown'));
  }, [controller, navigator]);
  return null;
}
