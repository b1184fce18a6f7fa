import { createService } from '../../../service/create_service.ts';
import type { LocalService } from '../../../service/local_service.ts';
import { FakeDevice } from '../../platform/testing/fake_device.ts';
import { HttpClient } from '../api/http_client.ts';
import type { SessionOptions } from '../session/session_manager.ts';
import { SessionManager } from '../session/session_manager.ts';

const origin = 'http://service.test';

/**
 * One device and its line to a service in memory, for the tests of every store that talks to it:
 *
 *     const { session, service, device } = new ServiceConnection();
 *     service.disturb('/api/app/v1/notes', unanswered);
 *
 * `service/trouble.ts` names what can go wrong with a request: lost, unanswered, repeated, held, replaced.
 * A second device shares the service: `new ServiceConnection({ service })`.
 */
export class ServiceConnection {
  readonly service: LocalService;
  readonly device: FakeDevice;
  readonly client: HttpClient;
  readonly session: SessionManager;

  constructor({
    service = createService(),
    device = new FakeDevice(),
    ...options
  }: Partial<SessionOptions> & { readonly service?: LocalService; readonly device?: FakeDevice } = {}) {
    this.service = service;
    this.device = device;
    this.client = new HttpClient(service.fetch);
    const { preferences, records, secureStorage } = device;
    const client = new HttpClient(service.fetch);
    this.session = new SessionManager({
      origin,
      preferences,
      records,
      secureStorage,
      client,
      readerBootstrap: true,
      platform: 'android',
      ...options,
    });
  }
}
