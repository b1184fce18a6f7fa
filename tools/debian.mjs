import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';

/** Does nothing elsewhere than on a Debian machine where we are root; whoever calls looks whether it helped. */
export function installFromDebian(...packages) {
  if (!process.getuid || process.getuid() !== 0 || !existsSync('/usr/bin/apt-get')) return;
  const options = { stdio: 'inherit', env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' } };
  const wait = ['-o', 'DPkg::Lock::Timeout=300'];
  try {
    execFileSync('apt-get', [...wait, 'update'], options);
    execFileSync('apt-get', [...wait, 'install', '-y', '--no-install-recommends', ...packages], options);
  } catch {
    console.error(`Could not be installed: ${packages.join(' ')}`);
  }
}
