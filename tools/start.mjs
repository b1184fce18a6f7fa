// `npm start` builds the app and serves it with the local service; `--dev` serves the sources with hot reload. The word
// `catalog` behind either asks for that edition: Windows' shells set no variable in front of a command.
import { createServer as createProbe } from 'node:net';
import { chdir } from 'node:process';
import { fileURLToPath } from 'node:url';
import { installPackages } from './install.mjs';

const port = 4180;

chdir(fileURLToPath(new URL('..', import.meta.url)));
installPackages();
const edition = process.argv.slice(2).find((word) => word !== '--dev');
if (edition) process.env['VITE_EDITION'] = edition;
if (process.env['SERVICE_STATE'] === undefined) process.env['SERVICE_STATE'] = '.state/service.json';
if (process.env['VITE_EDITION'] === 'catalog') process.env['SERVICE_LONG_BOOKS'] = '1';

/** Asked before the build, which would replace the files that a running app is served from. */
function portIsFree() {
  return new Promise((resolve) => {
    const probe = createProbe().once('error', () => resolve(false));
    probe.listen(port, 'localhost', () => probe.close(() => resolve(true)));
  });
}

async function serve() {
  const { build, createServer, preview } = await import('vite');
  if (!(await portIsFree())) {
    console.error(`Port ${port} is taken. Stop the other program first.`);
    process.exit(1);
  }
  // One fixed port: the browser keeps the library under the address.
  const options = { host: 'localhost', port, strictPort: true };
  if (process.argv.includes('--dev')) {
    const server = await createServer({ server: options });
    await server.listen();
  } else {
    await build({ logLevel: 'warn' });
    await preview({ preview: options });
  }
  console.log(`\nVuna is at http://localhost:${port}/`);
}

void serve();
