/**
 * Calls back right after the next frame has been drawn. A hidden page draws none, so a timer then takes its place.
 * Returns the function that takes the request back.
 */
export function afterNextFrame(callback: () => void): () => void {
  let drawn: ReturnType<typeof setTimeout> | undefined;
  const cancel = () => {
    cancelAnimationFrame(frame);
    clearTimeout(drawn);
    clearTimeout(hidden);
  };
  const run = () => {
    cancel();
    callback();
  };
  const frame = requestAnimationFrame(() => {
    drawn = setTimeout(run);
  });
  const hidden = setTimeout(run, 100);
  return cancel;
}
