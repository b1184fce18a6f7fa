import type { parse } from 'css-tree';
// @ts-expect-error The library types only its main entry, which is four times the size.
import parser from 'css-tree/parser';

export const parseCss = parser as typeof parse;
