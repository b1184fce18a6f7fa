import { afterEach, beforeAll, beforeEach, expect } from 'vitest';
import { appFonts } from '../app_fonts.ts';
import type { FontBook } from '../font_book.ts';
import { loadSkiaInNode } from '../load_in_node.ts';
import { loadSkia, skia } from '../skia.ts';
import { watchHandles } from './handle_leaks.ts';

let live: ReadonlyMap<object, string> | undefined;

/**
 * For the top of a test file: starts the library, and fails every test that leaves one of its objects alive.
 * What a file makes for all its tests is made in its own `beforeAll`, called after this.
 */
export function setUpSkia(): void {
  let kept = new Set<object>();
  beforeAll(async () => {
    await loadSkia();
    live ??= watchHandles(skia());
    await loadSkiaInNode();
  });
  beforeEach(() => {
    kept = new Set(live!.keys());
  });
  afterEach(() => {
    // The app's fonts stay, and renew their part of the library when one is added.
    const ofApp: readonly unknown[] = appFonts().handles;
    const left = [...live!].filter(([handle]) => !kept.has(handle) && !ofApp.includes(handle));
    expect(left.map(([handle, place]) => `${handle.constructor.name} made\n${place}`)).toEqual([]);
  });
}

/** For a font book that a test made: those of the app go with the library. */
export function dropFonts({ handles }: FontBook): void {
  for (const handle of handles) handle?.delete();
}
