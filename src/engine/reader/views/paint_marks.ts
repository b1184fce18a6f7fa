import { type Color, contrastRatio, withAlpha } from '../../../common/color.ts';
import type { Rect } from '../../../common/geometry.ts';
import type { Canvas } from '../../../skia/canvas.ts';
import type { PaintSpec } from '../../layout/paint_spec.ts';
import type { HighlightLayer } from '../../paint/highlight_layer.ts';
import { type AutoPageGuideColor, autoPageGuideColors } from '../../settings/reader_options.ts';
import type { ReaderEngine } from '../reader_engine.ts';

/** Yellow is the lightest of them and needs more. */
const guideStrength: Partial<Record<AutoPageGuideColor, number>> = { yellow: 140 / 255 };
/** The letters of dark pages are dimmed: at full strength the guide would be nearly as light as they are. */
const shareOnDark = 0.4;

export function paintHit(canvas: Canvas, rect: Rect, spec: PaintSpec): void {
  canvas.drawRoundRect(rect, 2, spec.accent40);
}

/** Draws over the text what was hit and where a jump has landed. */
export function paintHighlightOverlay(canvas: Canvas, highlights: HighlightLayer, spec: PaintSpec): void {
  for (const rect of highlights.hitRects) paintHit(canvas, rect, spec);
  const flash = highlights.flashKind === 'sentence' ? spec.accent18 : spec.accent40;
  for (const rect of highlights.flashRects) canvas.drawRect(rect, flash);
}

function guideColor(engine: ReaderEngine, share: number): Color {
  const name = engine.autoPageConfig?.guideColor ?? 'none';
  const { color } = autoPageGuideColors[name];
  return color === undefined ? 0 : withAlpha(color, share * (guideStrength[name] ?? 107 / 255));
}

/** Draws what lies over the text while nothing turns. */
export function paintMarks(canvas: Canvas, engine: ReaderEngine): void {
  paintHighlightOverlay(canvas, engine.highlights, engine.paintSpec);
  const guide = engine.autoPageGuide.value;
  if (!guide) return;
  const { pageColor } = engine.paintSpec;
  const isLight = contrastRatio(pageColor, 0xff000000) > contrastRatio(pageColor, 0xffffffff);
  if (isLight) canvas.tintRect(guide, guideColor(engine, 1), 'multiply');
  else canvas.tintRect(guide, guideColor(engine, shareOnDark), 'screen');
}
