import { useEffect, useState } from 'react';
import { CoreScope } from '../../app/core_scope.ts';
import { Endings } from '../../common/async/endings.ts';
import { logFailure } from '../../common/debug_log.ts';
import { asObject, decodeJson } from '../../common/json_values.ts';
import { coverAddress, coverAspectRatios } from '../../ui/books/cover_aspect_ratios.ts';
import type { ShelfScreen } from './shelf_screen.ts';

const key = 'vuna.shelf.cover_shapes.v1';
const keptCovers = 48;
const settleTime = 1000;

/**
 * Keeps the shapes of the shelf's first covers for the next start. Tiles are packed by their heights: without them
 * the books would change columns before the reader's eyes, once for each picture that comes in.
 */
export function useKeptCoverShapes({ context, contents }: ShelfScreen): void {
  const { preferences, bookRepository } = CoreScope.of(context);
  useState(() => {
    const kept = asObject(decodeJson(preferences.getString(key))) ?? {};
    for (const [address, ratio] of Object.entries(kept))
      if (typeof ratio === 'number') coverAspectRatios.measured(address, ratio, 1);
  });

  useEffect(() => {
    const store = () => {
      const first = contents.visibleBooks.slice(0, keptCovers).filter(({ coverUrl }) => coverUrl !== '');
      const addresses = first.map(({ coverUrl }) => coverAddress(coverUrl, bookRepository.resolveUrl)).sort();
      const text = JSON.stringify(Object.fromEntries(addresses.map((each) => [each, coverAspectRatios.of(each)])));
      if (!contents.isRestored || text === preferences.getString(key)) return;
      preferences.set(key, text).catch(logFailure('Cover shapes were not stored'));
    };
    let timer: ReturnType<typeof setTimeout> | undefined;
    const storeSoon = () => {
      clearTimeout(timer);
      timer = setTimeout(store, settleTime);
    };
    const endings = new Endings();
    endings.listen(coverAspectRatios, storeSoon);
    endings.listen(contents, storeSoon);
    endings.add(() => clearTimeout(timer));
    return () => endings.dispose();
  }, [contents, preferences, bookRepository]);
}
