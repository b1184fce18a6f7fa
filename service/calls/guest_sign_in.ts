import { serviceCode } from '../../src/data/api/service_code.ts';
import type { LocalService } from '../local_service.ts';
import { failed, succeeded } from '../replies.ts';

/** A device becomes a guest: no name, no password, only the identifier of its installation. */
export function addGuestSignIn(service: LocalService): void {
  service.on('POST', '/api/app/v1/auth/guest', async ({ request }) => {
    const body = (await request.json()) as Record<string, unknown>;
    if (typeof body['installation_id'] !== 'string') return failed(400, serviceCode.invalidRequest, '缺少安装标识');
    return succeeded(service.accounts.create('guest', 'guest'));
  });
  service.on(
    'POST',
    '/api/app/v1/me/online-use/release',
    service.accounts.only(() => succeeded()),
  );
}
