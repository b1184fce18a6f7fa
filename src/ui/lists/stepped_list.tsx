import { type ReactNode, useState } from 'react';
import { useNearEnd } from './use_near_end.ts';

/** About a screenful: the first rows show sooner. */
const first = 8;
const step = 20;

export interface SteppedListProps<T> {
  readonly items: readonly T[];
  /** Gives its row a key. */
  readonly children: (item: T, index: number) => ReactNode;
}

/** The rows of a list that may be thousands long, mounted as the reader gets to them. */
export function SteppedList<T>({ items, children: build }: SteppedListProps<T>) {
  const [count, setCount] = useState(first);
  const end = useNearEnd(() => setCount(count + step), count, 900);
  return (
    <div>
      {items.slice(0, count).map(build)}
      {count < items.length && <div ref={end} />}
    </div>
  );
}
