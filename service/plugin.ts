import type { IncomingMessage } from 'node:http';
import type { Connect, Plugin } from 'vite';
import { longBooks } from './content/catalog/long_books.ts';
import { createService } from './create_service.ts';
import type { LocalService } from './local_service.ts';
import { answerOverHttp, send, webRequest } from './node_http.ts';
import { RemoteTrouble } from './remote_trouble.ts';
import { failed } from './replies.ts';
import { ServiceState } from './service_state.ts';

const servicePaths = /^\/(api|legal)\//;
/** Where an app test in another process reads which requests arrived. */
const logPath = '/service-log';
/** Where it orders what goes wrong with the next ones. */
const troublePath = '/service-trouble';

/**
 * Puts the local service behind the address of the development and preview servers; the build knows nothing of it.
 * With a file named in SERVICE_STATE it remembers its accounts and their data from one start to the next.
 * SERVICE_LONG_BOOKS adds the novels of the corpus to its catalogue.
 */
export function localService(): Plugin {
  const service = createService(new ServiceState(process.env['SERVICE_STATE']));
  if (process.env['SERVICE_LONG_BOOKS']) service.catalog.add(longBooks());
  return {
    name: 'vuna-local-service',
    configureServer: (server) => void server.middlewares.use(answer(service)),
    configurePreviewServer: (server) => void server.middlewares.use(answer(service)),
  };
}

function answer(service: LocalService): Connect.NextHandleFunction {
  const trouble = new RemoteTrouble(service);
  return (incoming, outgoing, next) => {
    const path = (incoming.url ?? '/').split('?')[0]!;
    // The server's own answer to an error would show the caller its stack.
    const fail = (error: unknown) => {
      console.error(error);
      if (outgoing.headersSent) outgoing.destroy();
      else void send(failed(500, 500, '服务出错'), outgoing);
    };
    const control = { [logPath]: async () => Response.json(service.log), [troublePath]: trouble.order }[path];
    if (control && isFromOtherSite(incoming)) void send(failed(403, 403, '仅供本机测试'), outgoing);
    else if (control)
      control(webRequest(incoming))
        .then((reply) => send(reply, outgoing))
        .catch(fail);
    else if (servicePaths.test(path)) answerOverHttp(service, incoming, outgoing).catch(fail);
    else next();
  };
}

/** Any page that the browser has open can send requests here. Tests send no origin. */
function isFromOtherSite({ headers: { origin, host } }: IncomingMessage): boolean {
  return origin !== undefined && origin !== `http://${host}`;
}
