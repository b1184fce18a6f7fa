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
 * As `lazyCall`, for a sheet or dialog that a tap opens. Where its code doesn't come, the reader is told so; where they
 * have turned to something else meanwhile, it stays away. Either way the call ends as if they had dismissed it.
 */
export function lazyLayer<A extends [ViewContext, ...unknown[]], R>(
  importCall: () => Promise<Call<A, R>>,
): LazyCall<A, R | undefined> {
  let open: Call<A, R> | undefined;
  const load = async () => {
    open ??= await importCall();
  };
  const lazy = async (...args: A) => {
    const [context] = args;
    const { navigator } = context;
    const { attention } = navigator;
    // Not after another tap; one on the same button has asked anew, and opens it.
    const isAwaited = () => navigator.attention === attention;
    try {
      open ??= await importCall();
    } catch (error) {
      debugLog(`A sheet or dialog was not loaded: ${describeError(error)}`);
      const text = context.tr('加载失败，请检查网络', 'Could not load. Check your connection.');
      if (isAwaited()) showVunaToast(context, text);
      return undefined;
    }
    return isAwaited() ? open(...args) : undefined;
  };
  return Object.assign(lazy, { load });
}
