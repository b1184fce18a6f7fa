/**
 * The service couldn't be reached, or its reply didn't arrive whole or in time. Whatever else a call throws is no
 * lost connection: the service's refusal is an `ApiException`, anything more a fault of the app.
 */
export class TransportError extends Error {
  override readonly name = 'TransportError';

  constructor(
    readonly kind: 'connection' | 'timeout',
    options?: ErrorOptions,
  ) {
    super(kind === 'timeout' ? 'The service took too long to answer.' : 'The service could not be reached.', options);
  }
}
