import type { IncomingMessage, ServerResponse } from 'node:http';
import { Readable } from 'node:stream';
import type { ReadableStream } from 'node:stream/web';
import type { Connect, Plugin } from 'vite';
import { createService } from './create_service.ts';
import type { LocalService } from './local_service.ts';

const servicePaths = /^\/(api|legal)\//;
/** Where an app test in another process reads which requests arrived. */
const logPath = '/service-log';

/** Puts the local service behind the address of the development and preview servers; the build knows nothing of it. */
export function localService(): Plugin {
  const service = createService();
  return {
    name: 'vuna-local-service',
    configureServer: (server) => void server.middlewares.use(answer(service)),
    configurePreviewServer: (server) => void server.middlewares.use(answer(service)),
  };
}

function answer(service: LocalService): Connect.NextHandleFunction {
  return (incoming, outgoing, next) => {
    const path = (incoming.url ?? '/').split('?')[0]!;
    if (path === logPath) void send(Response.json(service.log), outgoing);
    else if (servicePaths.test(path)) service.fetch(webRequest(incoming)).then((reply) => send(reply, outgoing), next);
    else next();
  };
}

function webRequest(incoming: IncomingMessage): Request {
  const headers = new Headers();
  for (const [name, value] of Object.entries(incoming.headers)) {
    if (value !== undefined) headers.set(name, Array.isArray(value) ? value.join(', ') : value);
  }
  const method = incoming.method ?? 'GET';
  const hasBody = method !== 'GET' && method !== 'HEAD';
  return new Request(new URL(incoming.url ?? '/', `http://${incoming.headers.host ?? 'localhost'}`), {
    method,
    headers,
    ...(hasBody && { body: Readable.toWeb(incoming) as BodyInit, duplex: 'half' }),
  });
}

/** Sends as the parts arrive, so that streamed replies stream. */
async function send(reply: Response, outgoing: ServerResponse): Promise<void> {
  outgoing.writeHead(reply.status, Object.fromEntries(reply.headers));
  if (!reply.body) {
    outgoing.end();
    return;
  }
  const body = Readable.fromWeb(reply.body as ReadableStream);
  outgoing.on('close', () => body.destroy());
  body.on('error', () => outgoing.destroy());
  body.pipe(outgoing);
}
