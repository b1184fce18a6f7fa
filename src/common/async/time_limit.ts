/** Something took longer than it may; it has not been stopped. */
export class TimeoutError extends Error {
  override readonly name = 'TimeoutError';
}

export function withTimeLimit<T>(work: Promise<T>, milliseconds: number): Promise<T> {
  let timer: ReturnType<typeof setTimeout>;
  const over = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new TimeoutError(`No answer within ${milliseconds} ms.`)), milliseconds);
  });
  return Promise.race([work, over]).finally(() => clearTimeout(timer));
}
