import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Connect, PreviewServer } from 'vite';
import { expect, onTestFinished, test, vi } from 'vitest';
import { localService } from './plugin.ts';

/** The address of a server that answers as that of `npm start` does. */
async function serve(): Promise<string> {
  let answer: Connect.NextHandleFunction;
  const middlewares = { use: (handler: Connect.NextHandleFunction) => (answer = handler) };
  const { configurePreviewServer: configure } = localService();
  (configure as (server: PreviewServer) => void)({ middlewares } as unknown as PreviewServer);
  const server = createServer((incoming, outgoing) => answer(incoming, outgoing, () => outgoing.end()));
  await new Promise<void>((resolve) => server.listen(0, 'localhost', resolve));
  onTestFinished(() => void server.close());
  return `http://localhost:${(server.address() as AddressInfo).port}`;
}

test('what is meant for tests obeys them and this page, but no other site', async () => {
  const address = await serve();
  const body = JSON.stringify({ path: '/api/nothing', trouble: 'garbled' });
  const answers = async (origin?: string) => {
    const headers = { 'content-type': 'text/plain', ...(origin !== undefined && { origin }) };
    const replies = [
      await fetch(`${address}/service-log`, { headers }),
      await fetch(`${address}/service-trouble`, { method: 'POST', headers, body }),
    ];
    return replies.map(({ status }) => status);
  };
  expect([await answers(), await answers(address)]).toEqual([
    [200, 200],
    [200, 200],
  ]);
  expect([await answers('https://other.test'), await answers('null')]).toEqual([
    [403, 403],
    [403, 403],
  ]);
});

test('a request that makes no sense is refused without a word of the code, and the next ones are answered', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const address = await serve();
  const post = (path: string, body: string) => fetch(address + path, { method: 'POST', body });
  const replies = [
    await post('/service-trouble', '{}'),
    await post('/service-trouble', '{'),
    await post('/api/app/v1/auth/guest', '{'),
  ];
  expect(replies.map(({ status }) => status)).toEqual([400, 400, 500]);
  for (const reply of replies) expect(await reply.text()).not.toMatch(/Error|\.ts/);
  expect((await fetch(`${address}/legal/terms`)).status).toBe(200);
});
