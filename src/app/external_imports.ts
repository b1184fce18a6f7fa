import { useEffect } from 'react';
import { logFailure } from '../common/debug_log.ts';
import { useViewContext } from '../ui/view_context.ts';
import { startExternalImports } from './routes.tsx';

/** Shows nothing; while it is there, the books that other apps hand over are received. */
export function ExternalImports(): null {
  const context = useViewContext();
  useEffect(() => {
    const host = startExternalImports(context).catch(logFailure('Books from other apps wait for the next start'));
    return () => void host.then((started) => started?.dispose());
  }, [context]);
  return null;
}
