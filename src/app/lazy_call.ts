/** A sheet, dialog or action of a feature whose code is loaded when it is first asked for. */
export function lazyCall<A extends unknown[], R>(
  importCall: () => Promise<(...args: A) => R | Promise<R>>,
): (...args: A) => Promise<R> {
  let call: ((...args: A) => R | Promise<R>) | undefined;
  // Once it is there it runs within the tap, which keyboards, windows and sharing depend on.
  return async (...args) => (call ??= await importCall())(...args);
}
