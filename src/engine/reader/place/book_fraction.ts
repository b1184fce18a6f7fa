import { clamp } from '../../../common/clamp.ts';
import { sum } from '../../../common/sum.ts';
import type { BookInfo, SpineItem } from '../../book/book_info.ts';

/** The place of a section's share in the whole book, 0 to 1. Sections count by the size of their files. */
export function fractionOfBook({ spine }: BookInfo, section: number, fractionInSection: number): number {
  const total = sizeOf(spine);
  if (total < 1) return 0;
  const before = sizeOf(spine.slice(0, section));
  return Math.min(1, (before + fractionInSection * (spine[section]?.size ?? 0)) / total);
}

/** The section at a share of the book, and the share of the section. Sections without size are never met. */
export function sectionAtFraction({ spine }: BookInfo, fraction: number): { section: number; fraction: number } {
  // A touch more than asked: a rounded sum would fall into the section before.
  const wanted = clamp(fraction, 0, 1) * sizeOf(spine) + 1e-6;
  let before = 0;
  let last = { section: 0, fraction: 0 };
  for (const { index, size } of spine) {
    if (size < 1) continue;
    last = { section: index, fraction: Math.min(1, (wanted - before) / size) };
    if (before + size > wanted) return last;
    before += size;
  }
  return last;
}

function sizeOf(spine: readonly SpineItem[]): number {
  return sum(spine.map(({ size }) => size));
}
