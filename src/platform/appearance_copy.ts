import type { Appearance } from '../common/appearance.ts';

/** index.html reads it too. */
const key = 'vuna.appearance';

/** The chosen appearance where it can be read at once: the preferences open too late for the first picture. */
export const appearanceCopy = {
  read(): Appearance {
    try {
      const copy = localStorage.getItem(key);
      return copy === 'dark' || copy === 'light' ? copy : 'system';
    } catch {
      return 'system';
    }
  },

  write(appearance: Appearance): void {
    try {
      localStorage.setItem(key, appearance);
    } catch {
      // The preferences have it; it only shows a moment later.
    }
  },
};
