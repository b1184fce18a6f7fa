/** `font` as CSS writes it. Lines break at `maxWidth`, and where the text says so. */
export type MeasureText = (
  text: string,
  font: string,
  maxWidth?: number,
) => { readonly width: number; readonly height: number };

/** The room that a text takes in one of the device's own fonts. */
export const measureText: MeasureText = (text, font, maxWidth) => {
  const box = document.createElement('div');
  box.textContent = text;
  box.style.cssText = `position: fixed; visibility: hidden; width: max-content; white-space: pre-wrap; font: ${font}`;
  if (maxWidth !== undefined) box.style.maxWidth = `${maxWidth}px`;
  document.body.append(box);
  const { width, height } = box.getBoundingClientRect();
  box.remove();
  return { width, height };
};
