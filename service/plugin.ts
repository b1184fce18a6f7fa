import type { Connect, Plugin } from 'vite';
import { longBooks } from './content/catalogue/long_books.ts';
import { createService } from './create_service.ts';
import type { LocalService } from './local_service.ts';
import { answerOverHttp, send, webRequest } from './node_http.ts';
import { RemoteTrouble } from './remote_trouble.ts';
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
  if (process.env['SERVICE_LONG_BOOKS']) service.catalogue.add(longBooks());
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
    if (path === logPath) void send(Response.json(service.log), outgoing);
    else if (path === troublePath) trouble.order(webRequest(incoming)).then((reply) => send(reply, outgoing), next);
    else if (servicePaths.test(path)) answerOverHttp(service, incoming, outgoing).catch(next);
    else next();
  };
}
