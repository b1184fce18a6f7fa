import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { createService } from './create_service.ts';
import { succeeded } from './replies.ts';
import { ServiceState } from './service_state.ts';

const origin = 'http://service.test';

test('answers by method and path, the latest registration first, and logs every request', async () => {
  const service = createService();
  service.on('GET', '/api/books/:id', ({ params }) => succeeded({ id: params['id'] }));
  service.on('GET', '/api/books/top', () => succeeded('top'));

  expect(await (await service.fetch(`${origin}/api/books/a%20b`)).json()).toMatchObject({
    code: 0,
    data: { id: 'a b' },
  });
  expect(await (await service.fetch(`${origin}/api/books/top`)).json()).toMatchObject({ data: 'top' });
  const unknown = await service.fetch(`${origin}/api/books/top`, { method: 'POST' });
  expect([unknown.status, (await unknown.json()).code]).toEqual([404, 404]);
  expect(service.log.map(({ method, path }) => `${method} ${path}`)).toEqual([
    'GET /api/books/a%20b',
    'GET /api/books/top',
    'POST /api/books/top',
  ]);
});

test('knows its accounts and what they did after a restart, when it has a file', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'vuna-service-'));
  const start = () => createService(new ServiceState(join(folder, 'state', 'service.json')));
  const first = start();
  const body = JSON.stringify({ installation_id: 'a' });
  const guest = await (await first.fetch(`${origin}/api/app/v1/auth/guest`, { method: 'POST', body })).json();
  const headers = { authorization: `Bearer ${guest.data.access_token}`, 'idempotency-key': '1' };
  const add = { method: 'POST', headers, body: JSON.stringify({ ops: [{ op: 'add', book_ids: ['101'] }] }) };
  const reply = await (await first.fetch(`${origin}/api/app/v1/shelf/ops`, add)).json();
  expect(reply.data.items).toHaveLength(1);
  expect(await (await start().fetch(`${origin}/api/app/v1/shelf/ops`, add)).json()).toEqual(reply);
  rmSync(folder, { recursive: true });
});
