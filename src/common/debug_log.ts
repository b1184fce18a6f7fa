/** One line per event, which anybody at the device can read: no token, code, phone number or text of the reader. */
export function debugLog(message: string): void {
  console.debug(`[Vuna] ${message}`);
}

/** For `catch`, where a failure needs no more than its line in the log. */
export function logFailure(what: string): (error: unknown) => undefined {
  return (error) => void debugLog(`${what}: ${describeError(error)}`);
}

/** An error's type and message, without its stack. */
export function describeError(error: unknown): string {
  // Browsers quote the text that they could not parse.
  if (error instanceof SyntaxError) return error.name;
  return error instanceof Error ? `${error.name}: ${error.message}` : String(error);
}
