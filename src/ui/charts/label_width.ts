let pen: CanvasRenderingContext2D | undefined;

/** How wide a label of the charts will be. An SVG text tells that only once it is drawn. */
export function labelWidth(text: string, semibold = false): number {
  pen ??= document.createElement('canvas').getContext('2d')!;
  pen.font = `${semibold ? 600 : 400} 10px ${getComputedStyle(document.body).fontFamily}`;
  return pen.measureText(text).width;
}
