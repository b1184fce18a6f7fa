import { type ReactNode, useLayoutEffect, useRef, useState } from 'react';
import { useInSight } from './use_in_sight.ts';

const blockSize = 10;

export interface WindowedRowsProps<T> {
  readonly items: readonly T[];
  /** Gives its row a key. A row must hold no state: it is made anew when the reader comes back to it. */
  readonly children: (item: T) => ReactNode;
}

/** The rows of a list that grows without end. Those far from the screen leave only their height behind. */
export function WindowedRows<T>({ items, children }: WindowedRowsProps<T>) {
  return Array.from({ length: Math.ceil(items.length / blockSize) }, (_, i) => (
    <Block key={i} items={items.slice(i * blockSize, (i + 1) * blockSize)}>
      {children}
    </Block>
  ));
}

function Block<T>({ items, children: build }: WindowedRowsProps<T>) {
  const block = useRef<HTMLDivElement>(null);
  const inSight = useInSight(block, { nearAtFirst: true });
  const [left, setLeft] = useState<{ readonly height: number; readonly count: number }>();
  const isShown = inSight || left?.count !== items.length;
  useLayoutEffect(() => {
    // The rows are still there in the drawing in which they have gone out of sight.
    setLeft(inSight ? undefined : { height: block.current!.getBoundingClientRect().height, count: items.length });
  }, [inSight, items.length]);
  return (
    <div ref={block} style={{ height: isShown ? undefined : left.height }}>
      {isShown && items.map((item) => build(item))}
    </div>
  );
}
