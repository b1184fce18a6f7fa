import { PicturesContext } from '../common/pictures.ts';
import { ScopeContext } from '../common/view_context.ts';
import { HomeShell } from '../home_shell.tsx';
import { AppFrame } from './app_frame.tsx';
import type { AppScope } from './app_scope.ts';

/** The root view: the app over its services. */
export function VunaApp({ scope }: { readonly scope: AppScope }) {
  return (
    <ScopeContext value={scope}>
      <PicturesContext value={scope.pictures}>
        <AppFrame>
          <HomeShell />
        </AppFrame>
      </PicturesContext>
    </ScopeContext>
  );
}
