import { expect } from 'vitest';
import { ServiceClient } from '../../../data/session/service_client.ts';
import type { ServiceConnection } from '../../../data/testing/service_connection.ts';

/** The service no longer takes the guest's token, and the next call makes the device a new guest. */
export async function renewGuest({ session, service, client }: ServiceConnection): Promise<void> {
  await session.restore();
  service.accounts.revoke(session.scope.userId!);
  await expect(new ServiceClient(session, client).call('GET', ['vocab'])).rejects.toMatchObject({ code: 40101 });
}
