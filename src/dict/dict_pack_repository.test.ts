import { expect, test } from 'vitest';
import { listen } from '../../service/node_http.ts';
import { ResourceAuthorizationException, SessionChangedException } from '../data/api/api_exception.ts';
import { HttpClient } from '../data/api/http_client.ts';
import { ServiceConnection } from '../data/testing/service_connection.ts';
import { HttpDictPackRepository } from './dict_pack_repository.ts';

test('files come with credentials from the service itself only, and tell how far they are', async () => {
  const seen: (string | null)[][] = [];
  const file = ({ request }: { readonly request: Request }) => {
    seen.push([request.headers.get('authorization')?.slice(0, 6) ?? null, request.headers.get('cookie')]);
    return new Response('words', { headers: { 'content-length': '5' } });
  };
  const [own, other] = [new ServiceConnection(), new ServiceConnection()];
  own.service.on('GET', '/pack.gz', file);
  other.service.on('GET', '/pack.gz', file);
  other.service.on('GET', '/moved', () => Response.redirect('http://service.test/pack.gz'));
  other.service.on('GET', '/expired', () => new Response('', { status: 403 }));
  other.service.on('GET', '/gone', () => new Response('', { status: 410 }));
  const [home, elsewhere] = await Promise.all([listen(own.service), listen(other.service)]);
  const { session } = new ServiceConnection({ origin: home.origin, client: new HttpClient() });
  const repository = new HttpDictPackRepository(session);

  const progress: number[][] = [];
  const bytes = await repository.downloadBytes('/pack.gz', (...step) => progress.push(step));
  expect([new TextDecoder().decode(bytes), progress]).toEqual(['words', [[5, 5]]]);
  expect(await repository.downloadBytes(`${elsewhere.origin}/pack.gz`)).toEqual(bytes);
  expect(seen).toEqual([
    ['Bearer', null],
    [null, null],
  ]);

  const failures = ['/moved', '/gone', '/expired'].map((path) =>
    repository.downloadBytes(`${elsewhere.origin}${path}`),
  );
  await expect(failures[0]).rejects.toMatchObject({ code: 302, message: '词典下载失败（HTTP 302）' });
  await expect(failures[1]).rejects.toMatchObject({ code: 410 });
  await expect(failures[2]).rejects.toThrow(ResourceAuthorizationException);

  const leave = () => {
    throw new SessionChangedException();
  };
  await expect(repository.downloadBytes('/pack.gz', leave)).rejects.toThrow(SessionChangedException);
  await Promise.all([home.close(), elsewhere.close()]);
  await expect(repository.downloadBytes('/pack.gz')).rejects.toMatchObject({ code: 10000 });
});
