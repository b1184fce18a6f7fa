import type { Sqlite3Result, Sqlite3Static } from '@sqlite.org/sqlite-wasm';

/** Bytes at hand without waiting: an open file, or a file's content in memory. */
export interface ByteSource {
  getSize(): number;
  /** Fills the buffer from a position on and tells how many bytes there were. */
  read(into: Uint8Array, options: { readonly at: number }): number;
  close(): void;
}

export function inMemory(content: Uint8Array): ByteSource {
  return {
    getSize: () => content.length,
    read(into, { at }) {
      const part = content.subarray(at, at + into.length);
      into.set(part);
      return part.length;
    },
    close() {},
  };
}

const name = 'read-only';

/** Lets the database library read files in place. It asks for each by the name under which `sources` has it. */
export function installReadOnlyVfs(sqlite3: Sqlite3Static, sources: ReadonlyMap<string, ByteSource>): string {
  const { capi, wasm } = sqlite3;
  const open = new Map<number, ByteSource>();
  const io = new capi.sqlite3_io_methods();
  const vfs = new capi.sqlite3_vfs();
  const standard = new capi.sqlite3_vfs(capi.sqlite3_vfs_find(null));
  Object.assign(io, { $iVersion: 1 });
  Object.assign(vfs, {
    $iVersion: 1,
    $szOsFile: (capi.sqlite3_file as unknown as { structInfo: { sizeof: number } }).structInfo.sizeof,
    $mxPathname: 1024,
    $xRandomness: (standard as unknown as Record<string, number>)['$xRandomness'],
    $xSleep: (standard as unknown as Record<string, number>)['$xSleep'],
  });
  standard.dispose();
  const done = () => capi.SQLITE_OK;
  const refuse = () => capi.SQLITE_READONLY;

  sqlite3.vfs.installVfs({
    io: {
      struct: io,
      methods: {
        xClose(file) {
          open.get(file)?.close();
          open.delete(file);
          return capi.SQLITE_OK;
        },
        xRead(file, target, length, offset): Sqlite3Result {
          try {
            const into = wasm.heap8u().subarray(target, target + length);
            const read = open.get(file)!.read(into, { at: Number(offset) });
            if (read === length) return capi.SQLITE_OK;
            into.fill(0, read);
            return capi.SQLITE_IOERR_SHORT_READ;
          } catch {
            return capi.SQLITE_IOERR_READ;
          }
        },
        xFileSize(file, result) {
          wasm.poke64(result, BigInt(open.get(file)!.getSize()));
          return capi.SQLITE_OK;
        },
        xCheckReservedLock(_, result) {
          wasm.poke32(result, 0);
          return capi.SQLITE_OK;
        },
        xWrite: refuse,
        xTruncate: refuse,
        xSync: done,
        xLock: done,
        xUnlock: done,
        xFileControl: () => capi.SQLITE_NOTFOUND,
        xSectorSize: () => 4096 as Sqlite3Result,
        xDeviceCharacteristics: () => capi.SQLITE_IOCAP_IMMUTABLE as unknown as Sqlite3Result,
      },
    },
    vfs: {
      struct: vfs,
      name,
      methods: {
        xOpen(_, path, file, flags, resultFlags) {
          const source = path ? sources.get(wasm.cstrToJs(path)!) : undefined;
          if (!source) return capi.SQLITE_CANTOPEN;
          const record = new capi.sqlite3_file(file);
          record.$pMethods = io.pointer;
          record.dispose();
          open.set(file, source);
          if (resultFlags) wasm.poke32(resultFlags, (flags & ~capi.SQLITE_OPEN_READWRITE) | capi.SQLITE_OPEN_READONLY);
          return capi.SQLITE_OK;
        },
        xAccess(_, _path, _flags, result) {
          wasm.poke32(result, 0);
          return capi.SQLITE_OK;
        },
        xFullPathname: (_, path, length, result) =>
          wasm.cstrncpy(result, path, length) < length ? capi.SQLITE_OK : capi.SQLITE_CANTOPEN,
        xDelete: refuse,
        xGetLastError: done,
        xCurrentTime: done,
      },
    },
  });
  return name;
}
