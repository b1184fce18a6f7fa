import { debugLog, describeError } from '../common/debug_log.ts';
import { showVunaToast } from '../ui/layers/vuna_toast.tsx';
import type { ViewContext } from '../ui/view_context.ts';

type Call<A extends unknown[], R> = (...args: A) => R | Promise<R>;

export interface LazyCall<A extends unknown[], R> {
  (...args: A): Promise<R>;
  /** Loads the code ahead of the first call. */
  load(): Promise<void>;
}

/** An action of a feature whose code is loaded when it is first asked for. Rejects also when that doesn't come. */
export function lazyCall<A extends unknown[], R>(importCall: () => Promise<Call<A, R>>): LazyCall<A, R> {
  let call: Call<A, R> | undefined;
  /** By the place they come from: nothing covers a button yet while its dialog loads, and it may be tapped again. */
  const waiting = new Map<unknown, Promise<R>>();

  const load = async () => {
    call ??= await importCall();
  };
  const callOnceLoaded = async (args: A) => {
    await load().finally(() => waiting.delete(args[0]));
    return call!(...args);
  };
  const lazy = async (...args: A) => {
    // Once it is there it runs within the tap, which keyboards, windows and sharing depend on.
    if (call) return call(...args);
    if (!waiting.has(args[0])) waiting.set(args[0], callOnceLoaded(args));
    return waiting.get(args[0])!;
  };
  return Object.assign(lazy, { load });
}

/**
 * As `lazyCall`, for a sheet or dialog that a tap opens: when its code doesn't come, the reader is told so, and the
 * call ends as if they had dismissed it.
 */
export function lazyLayer<A extends [ViewContext, ...unknown[]], R>(
  importCall: () => Promise<Call<A, R>>,
): (...args: A) => Promise<R | undefined> {
  const notLoaded = new Error('The code did not come');
  const open = lazyCall(() =>
    importCall().catch((error: unknown) => {
      debugLog(`A sheet or dialog was not loaded: ${describeError(error)}`);
      throw notLoaded;
    }),
  );
  return (...args) =>
    open(...args).catch((error: unknown) => {
      if (error !== notLoaded) throw error;
      const [context] = args;
      const text = context.tr('加载失败，请检查网络', 'Could not load. Check your connection.');
      if (context.mounted) showVunaToast(context, text);
      return undefined;
    });
}
