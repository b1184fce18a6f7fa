import { useEffect } from 'react';
import { AppFrame } from '../app/app_frame.tsx';
import type { CoreScope } from '../app/core_scope.ts';
import { ExternalImports } from '../app/external_imports.ts';
import { HomeShell } from '../app/home_shell.tsx';
import { prepareReader } from '../app/routes.tsx';
import { debugLog, describeError } from '../common/debug_log.ts';
import type { LibraryController } from '../data/library/library_controller.ts';
import { afterNextFrame } from '../platform/frame_clock.ts';
import { PicturesContext } from '../ui/books/pictures.ts';
import { useSelected } from '../ui/use_notifier.ts';
import { ScopeContext } from '../ui/view_context.ts';
import { AppUpdateHost } from './app_update_host.ts';
import { PolicyUpdates } from './policy_updates.tsx';

/** The root view: the app over its services. */
export function VunaApp({ scope }: { readonly scope: CoreScope }) {
  usePreparedReader(scope.library);
  return (
    <ScopeContext value={scope}>
      <PicturesContext value={scope.pictures}>
        <AppFrame>
          <HomeShell />
          <PolicyUpdates />
          <ExternalImports />
          {scope.appUpdate && <AppUpdateHost controller={scope.appUpdate} />}
        </AppFrame>
      </PicturesContext>
    </ScopeContext>
  );
}

/** Whoever is in the middle of a book has most likely come to read on. The shelf shows first. */
function usePreparedReader(library: LibraryController): void {
  const isRestored = useSelected(library, () => library.isRestored);
  useEffect(() => {
    if (!isRestored || library.books.every(({ cfi }) => cfi === '')) return undefined;
    return afterNextFrame(() => {
      prepareReader().catch((error: unknown) => debugLog(`The reader was not prepared: ${describeError(error)}`));
    });
  }, [library, isRestored]);
}
