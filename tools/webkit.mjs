import { spawnSync } from 'node:child_process';
import { installFromDebian } from './debian.mjs';

const packages = ['webkit2gtk-driver', 'gir1.2-webkit2-4.1', 'python3-gi', 'xvfb', 'xauth'];
const areInstalled = () => spawnSync('dpkg', ['--status', ...packages]).status === 0;

/** Ends the process with a message when there is no WebKit and none can be installed. */
export function ensureWebKit() {
  if (!areInstalled()) installFromDebian(...packages);
  if (areInstalled()) return;
  console.error(`The journey in WebKit needs Debian with these packages: ${packages.join(' ')}`);
  process.exit(1);
}
