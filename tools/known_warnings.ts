import type { Plugin } from 'vite';

/** The text library also runs in Node and imports its modules there; in a browser it never asks for them. */
export function knownWarnings(): Plugin {
  return {
    name: 'vuna-known-warnings',
    // Nobody who starts the app asks how long each step of the build took.
    config: () => ({ build: { rolldownOptions: { checks: { pluginTimings: false } } } }),
    onLog: (_, { message }) => (/externalized .* by ".*\/canvaskit\.js"/.test(message) ? false : undefined),
  };
}
