/** A sheet, dialog or action of a feature whose code is loaded when it is first asked for. */
export function lazyCall<A extends unknown[], R>(
  importCall: () => Promise<(...args: A) => R | Promise<R>>,
): (...args: A) => Promise<R> {
  let call: ((...args: A) => R | Promise<R>) | undefined;
  /** By the place they come from: nothing covers a button yet while its dialog loads, and it may be tapped again. */
  const waiting = new Map<unknown, Promise<R>>();

  const callOnceLoaded = async (args: A) => {
    call = await importCall().finally(() => waiting.delete(args[0]));
    return call(...args);
  };
  return async (...args) => {
    // Once it is there it runs within the tap, which keyboards, windows and sharing depend on.
    if (call) return call(...args);
    if (!waiting.has(args[0])) waiting.set(args[0], callOnceLoaded(args));
    return waiting.get(args[0])!;
  };
}
