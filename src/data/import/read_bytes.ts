import { FormatError } from '../../common/errors.ts';

/** Reads a chosen file, which may have been changed or deleted since. */
export async function readBytes(file: Blob): Promise<Uint8Array<ArrayBuffer>> {
  try {
    return new Uint8Array(await file.arrayBuffer());
  } catch {
    throw new FormatError('无法读取文件，请重新选择');
  }
}
