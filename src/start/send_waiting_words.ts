import { AppScope } from '../app/app_scope.ts';
import type { CoreScope } from '../app/core_scope.ts';
import { debugLog, describeError } from '../common/debug_log.ts';

/** Sends the words and excerpts that an earlier run saved offline: now, and whenever another account takes over. */
export function sendWaitingWords(scope: CoreScope): void {
  const { session, vocabRepository } = AppScope.of({ scope });
  let owner: string | undefined;
  const send = () => {
    if (owner === session.scope.userId) return;
    owner = session.scope.userId;
    if (owner !== undefined) vocabRepository.flushPending().catch((error: unknown) => debugLog(describeError(error)));
  };
  session.addListener(send);
  send();
}
