import type { Plugin } from 'vite';

/** The text library also runs in Node and imports its modules there; in a browser it never asks for them. */
export function knownWarnings(): Plugin {
  return {
    name: 'vuna-known-warnings',
    // Nobody who starts the app asks how long each step of the build took. The workers are built on their own.
    config: () => {
      const rolldownOptions = { checks: { pluginTimings: false } };
      return { build: { rolldownOptions }, worker: { rolldownOptions } };
    },
    onLog: (_, { message }) => (/externalized .* by ".*\/canvaskit\.js"/.test(message) ? false : undefined),
  };
}
