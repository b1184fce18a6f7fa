/*
 * Builds the app's root view around one scope, which it hands down through context together with
 * the scope's pictures. Work that the first screen can do without is put off: one effect waits for
 * a frame and then loads the guest check and the sending of waiting words, another waits for the
 * library to be restored and then prepares the reader and the dictionary. Failures in this
 * background work are logged and leave the view alone.
 */
import { useEffect } from 'react';
import { AppFrame } from '../app/app_frame.tsx';
import type { CoreScope } from '../app/core_scope.ts';
import { appEdition } from '../app/edition.ts';
import { ExternalImports } from '../app/external_imports.ts';
import { HomeShell } from '../app/home_shell.tsx';
import { prepareDictionary, prepareReader } from '../app/routes.tsx';
import { logFailure } from '../common/debug_log.ts';
import { afterNextFrame } from '../platform/frame_clock.ts';
import { appOnDevice } from '../platform/installed_app.ts';
import { PicturesContext } from '../ui/books/pictures.ts';
import { useSelected } from '../ui/use_notifier.ts';
import { ScopeContext } from '../ui/view_context.ts';
import { AppUpdateHost } from './app_update_host.ts';
import { PolicyUpdates } from './policy_updates.tsx';

/** The root view: the app over its services. */
export function VunaApp({ scope }: { readonly scope: CoreScope }) {
  usePreparedReader(scope);
  useEffect(() => {
    // The reader edition neither checks a guest nor sends words.
    if (appEdition === 'reader') return undefined;
    // What afterNextFrame returns becomes the effect's cleanup, which React runs on unmount or
    // before the effect repeats for another scope.
    return afterNextFrame(() => {
      // Each import has its own catch, so a failure here doesn't keep the waiting words from being
      // sent.
      import('./check_guest.ts')
        .then(({ checkGuest }) => checkGuest(scope))
        .catch(logFailure('The guest was not checked'));
      import('./send_waiting_words.ts')
        .then(({ sendWaitingWords }) => sendWaitingWords(scope))
        .catch(logFailure('Waiting words were not sent'));
    });
  }, [scope]);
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

/** The shelf shows first. */
function usePreparedReader(scope: CoreScope): void {
  // Selecting this one value lets the effect below start over when the library turns out to be
  // restored.
  const isRestored = useSelected(scope.library, () => scope.library.isRestored);
  useEffect(() => {
    if (!isRestored) return undefined;
    return afterNextFrame(() => {
      prepare(scope).catch(logFailure('The reader was not prepared'));
    });
  }, [scope, isRestored]);
}

/**
 * The steps run in sequence, and one that rejects skips those after it. With no book under way the
 * reader isn't prepared here, and the dictionary comes next.
 */
async function prepare(scope: CoreScope): Promise<void> {
  // Whoever is in the middle of a book has most likely come to read on.
  if (scope.library.books.some(({ cfi }) => cfi !== '')) await prepareReader();
  // Over the network the dictionary would hold up the first book.
  await appOnDevice();
  await prepareDictionary(scope);
}
