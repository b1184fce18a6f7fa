import type { CanvasKit } from 'canvaskit-wasm';

interface Handle {
  delete(): void;
  deleteLater(): void;
}

type AnyFunction = (...args: unknown[]) => unknown;

/**
 * For tests: notes every object that the library hands out until it is deleted, with the place that made it.
 * Must run before anything uses the library. Pixels left by deleting a surface instead of disposing it don't show.
 */
export function watchHandles(ck: CanvasKit): ReadonlyMap<object, string> {
  const live = new Map<object, string>();
  const base = handlePrototype(ck);
  const isOwned = (value: unknown): value is object =>
    typeof value === 'object' &&
    value !== null &&
    Object.prototype.isPrototypeOf.call(base, value) &&
    // A canvas is lent by its surface or recorder.
    value.constructor.name !== 'Canvas';
  const note = <T>(value: T): T => {
    if (isOwned(value) && !live.has(value)) live.set(value, creator());
    return value;
  };
  watchFunctions(ck as unknown as Record<string, unknown>, base, note, (name) => /^[A-Z]/.test(name));
  for (const name of ['delete', 'deleteLater'] as const) {
    const original = base[name];
    base[name] = function (this: object) {
      live.delete(this);
      original.call(this);
    };
  }
  return live;
}

/** What all of the library's classes inherit from. */
function handlePrototype(ck: CanvasKit): Handle {
  const probe = new ck.Paint();
  let prototype: object = probe;
  while (!Object.hasOwn(prototype, 'deleteLater')) prototype = Object.getPrototypeOf(prototype) as object;
  probe.delete();
  return prototype as Handle;
}

function watchFunctions(
  host: Record<string, unknown>,
  base: object,
  note: <T>(value: T) => T,
  wanted: (name: string) => boolean,
): void {
  for (const name of Object.getOwnPropertyNames(host).filter(wanted)) {
    const property = Object.getOwnPropertyDescriptor(host, name)!;
    if (!property.writable || typeof property.value !== 'function') continue;
    const original = property.value as AnyFunction & { prototype?: object };
    const isClass = original.prototype && Object.prototype.isPrototypeOf.call(base, original.prototype);
    if (isClass) {
      const own = (member: string) => !['prototype', 'length', 'name', 'constructor'].includes(member);
      watchFunctions(original as unknown as Record<string, unknown>, base, note, own);
      watchFunctions(original.prototype as Record<string, unknown>, base, note, own);
    }
    host[name] = new Proxy(original, {
      apply: (target, self, args) => note(Reflect.apply(target, self, args)),
      construct: (target, args) => note(Reflect.construct(target, args) as object),
    });
  }
}

function creator(): string {
  const stack = new Error().stack?.split('\n') ?? [];
  const ours = stack.filter((line) => line.includes('/src/') && !line.includes('handle_leaks'));
  return ours
    .map((line) => line.trim())
    .slice(0, 4)
    .join('\n');
}
