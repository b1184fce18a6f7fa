const declaration = /<!ENTITY\s+([^\s%"'<>]+)\s+(?:"([^"]*)"|'([^']*)')\s*>/g;
const reference = /&(?:#(\d{1,7})|#x([0-9a-f]{1,6})|([^\s&;]{1,64}));/gi;

/** All that declared entities may add to one chapter: a few lines can ask for gigabytes. */
const expansionLimit = 1 << 20;

/** The entities that a document type declares itself, as text. External ones are never read. */
export function declaredEntities(doctype: string): (name: string) => string | undefined {
  const values = new Map<string, string>();
  for (const match of doctype.matchAll(declaration)) {
    if (!values.has(match[1]!)) values.set(match[1]!, match[2] ?? match[3] ?? '');
  }
  let left = expansionLimit;

  const expand = (name: string, depth: number): string | undefined => {
    const value = values.get(name);
    if (value === undefined) return undefined;
    left -= value.length;
    if (left < 0 || depth > 16) throw new Error('the entities expand without end');
    return value.replace(reference, (whole, decimal, hex, inner) => {
      if (inner !== undefined) return expand(inner, depth + 1) ?? whole;
      const code = decimal !== undefined ? Number(decimal) : Number.parseInt(hex, 16);
      return code <= 0x10ffff ? String.fromCodePoint(code) : '';
    });
  };
  return (name) => expand(name, 0);
}
