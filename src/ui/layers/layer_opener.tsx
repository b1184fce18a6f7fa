import type { ReactNode } from 'react';
import { InPalette } from '../palette_scope.tsx';
import type { ViewContext } from '../view_context.ts';

/** Where a sheet or dialog is opened from. It takes the colours of that place; of a bare navigator, the app's. */
export type LayerOpener = Pick<ViewContext, 'navigator' | 'paletteScope'>;

export function pushLayer<R>(
  { navigator, paletteScope }: LayerOpener,
  name: string,
  exitDuration: number,
  layer: ReactNode,
): Promise<R | undefined> {
  const build = () => (paletteScope ? <InPalette palette={paletteScope}>{layer}</InPalette> : layer);
  return navigator.push<R>(name, build, { over: true, exitDuration });
}
