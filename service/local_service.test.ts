import { expect, test } from 'vitest';
import { createService } from './create_service.ts';
import { succeeded } from './replies.ts';

const origin = 'http://service.test';

test('answers by method and path, the latest registration first, and logs every request', async () => {
  const service = createService();
  service.on('GET', '/api/books/:id', ({ params }) => succeeded({ id: params['id'] }));
  service.on('GET', '/api/books/top', () => succeeded('top'));

  expect(await (await service.fetch(`${origin}/api/books/a%20b`)).json()).toMatchObject({ code: 0, data: { id: 'a b' } });
  expect(await (await service.fetch(`${origin}/api/books/top`)).json()).toMatchObject({ data: 'top' });
  const unknown = await service.fetch(`${origin}/api/books/top`, { method: 'POST' });
  expect([unknown.status, (await unknown.json()).code]).toEqual([404, 404]);
  expect(service.log.map(({ method, path }) => `${method} ${path}`)).toEqual([
    'GET /api/books/a%20b',
    'GET /api/books/top',
    'POST /api/books/top',
  ]);
});
