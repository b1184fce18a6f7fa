// `npm start` builds the app and serves it with the local service; `--dev` serves the sources with hot reload.
import { chdir } from 'node:process';
import { fileURLToPath } from 'node:url';
import { installPackages } from './install.mjs';

const port = 4180;

chdir(fileURLToPath(new URL('..', import.meta.url)));
installPackages();
process.env['SERVICE_STATE'] ??= '.state/service.json';
const { build, createServer, preview } = await import('vite');

try {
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
} catch (error) {
  const taken = error?.code === 'EADDRINUSE' || /port .* (is )?(already )?in use/i.test(String(error?.message));
  console.error(taken ? `Port ${port} is taken. Stop the other program first.` : error);
  process.exit(1);
}
