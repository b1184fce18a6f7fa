/** One line per event, in development only. Never give it tokens, texts of the reader or addresses with credentials. */
export function debugLog(message: string): void {
  if (import.meta.env?.DEV) console.debug(`[Vuna] ${message}`);
}

/** For `catch`, where a failure needs no more than its line in the log. */
export function logFailure(what: string): (error: unknown) => undefined {
  return (error) => void debugLog(`${what}: ${describeError(error)}`);
}

/** An error's type and message, without its stack. */
export function describeError(error: unknown): string {
  return error instanceof Error ? `${error.name}: ${error.message}` : String(error);
}
