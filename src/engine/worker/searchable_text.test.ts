import { expect, test } from 'vitest';
import type { ParagraphBox } from '../box/boxes.ts';
import { lettersOf } from './searchable_text.ts';

test('a paragraph of many lines is searched as fast as any other', () => {
  const line = [{ kind: 'text', text: 'line', rawStart: 0, node: {} }, { kind: 'break' }];
  const items = Array.from({ length: 100_000 }, () => line).flat();
  expect(lettersOf({ items } as unknown as ParagraphBox)).toHaveLength(100_000 * 5 - 1);
}, 10_000);
