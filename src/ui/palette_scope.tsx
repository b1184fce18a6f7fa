import { type ReactNode, useLayoutEffect, useMemo, useState } from 'react';
import { ValueNotifier } from '../common/change_notifier.ts';
import type { Color } from '../common/color.ts';
import { type AppColors, paletteProperties } from './palette.ts';
import { tintSystemBar } from './system_bar.ts';
import { useNotifier } from './use_notifier.ts';
import { PaletteContext, useCovered } from './view_context.ts';

export interface PaletteScopeProps {
  /** The same object for as long as the colours are the same. */
  readonly colors: AppColors;
  /** The colour of the system's bar, while no other page covers this one. */
  readonly systemBar?: Color | undefined;
  readonly children: ReactNode;
}

/** A part of the screen in other colours than the app's, with the sheets and dialogs that are opened from it. */
export function PaletteScope({ colors, systemBar, children }: PaletteScopeProps) {
  const [palette] = useState(() => new ValueNotifier(colors));
  useLayoutEffect(() => recolor(palette, colors), [palette, colors]);
  useSystemBarColor(systemBar);
  return <InPalette palette={palette}>{children}</InPalette>;
}

function recolor(palette: ValueNotifier<AppColors>, colors: AppColors): void {
  palette.value = colors;
}

/** Gives the system's bar this colour while no other page covers the component's. */
export function useSystemBarColor(color: Color | undefined): void {
  const covered = useCovered();
  useLayoutEffect(() => (color === undefined || covered ? undefined : tintSystemBar(color)), [color, covered]);
}

export function InPalette({
  palette,
  children,
}: {
  readonly palette: ValueNotifier<AppColors>;
  readonly children: ReactNode;
}) {
  const colors = useNotifier(palette).value;
  const style = useMemo(
    () => ({
      ...paletteProperties(colors),
      display: 'contents',
      color: 'var(--primary-text)',
      colorScheme: colors.brightness,
    }),
    [colors],
  );
  return (
    <PaletteContext value={palette}>
      <div style={style}>{children}</div>
    </PaletteContext>
  );
}
