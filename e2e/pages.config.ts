import { readdirSync } from 'node:fs';
import react from '@vitejs/plugin-react';
import { defineConfig } from 'vite';
import { knownWarnings } from '../tools/known_warnings.ts';

/** Pages that only tests open, built beside the app and never into it: /e2e/pages/NAME.html. */
export default defineConfig({
  // So that tests can draw Chinese on machines without a Chinese font.
  publicDir: 'assets/fonts',
  plugins: [react(), knownWarnings()],
  define: { 'import.meta.env.VITE_EDITION': '"reader"' },
  worker: { format: 'es' },
  build: {
    target: 'es2023',
    emptyOutDir: false,
    rollupOptions: {
      input: readdirSync('e2e/pages')
        .filter((name) => name.endsWith('.html'))
        .map((name) => `e2e/pages/${name}`),
    },
  },
});
