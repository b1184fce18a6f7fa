import { AppFrame } from '../app/app_frame.tsx';
import type { AppScope } from '../app/app_scope.ts';
import { HomeShell } from '../app/home_shell.tsx';
import { PicturesContext } from '../ui/books/pictures.ts';
import { ScopeContext } from '../ui/view_context.ts';
import { PolicyUpdates } from './policy_updates.tsx';

/** The root view: the app over its services. */
export function VunaApp({ scope }: { readonly scope: AppScope }) {
  return (
    <ScopeContext value={scope}>
      <PicturesContext value={scope.pictures}>
        <AppFrame>
          <HomeShell />
          <PolicyUpdates />
        </AppFrame>
      </PicturesContext>
    </ScopeContext>
  );
}
