/** Where a path starts: what the reader owns, what the app can make again, or what may vanish at any start. */
export type FileRoot = 'documents' | 'support' | 'temporary';

export type FileData = Uint8Array | string | Blob | AsyncIterable<Uint8Array>;

/** The app's own files on this device. Paths are relative to a root, with "/" between folders. */
export interface Files {
  /** Whether a file is there; a folder is no file. */
  exists(root: FileRoot, path: string): Promise<boolean>;
  /** Undefined when there is no such file. */
  length(root: FileRoot, path: string): Promise<number | undefined>;
  /** Rejects when there is no such file. */
  read(root: FileRoot, path: string): Promise<Uint8Array<ArrayBuffer>>;
  readText(root: FileRoot, path: string): Promise<string>;
  /** The file's content without loading it into memory; valid until the file is replaced. */
  blob(root: FileRoot, path: string): Promise<Blob>;
  /** What a worker needs to read the file: its full name where `storedFile` finds it, else its content. */
  forWorker(root: FileRoot, path: string): Promise<string | Blob | Uint8Array<ArrayBuffer>>;
  /** Writes beside the target and replaces it in one step; a failure leaves the old file. Folders are made. */
  write(root: FileRoot, path: string, data: FileData): Promise<void>;
  /** Moves a file onto another path of the same root, replacing what is there. */
  rename(root: FileRoot, from: string, to: string): Promise<void>;
  /** Removes a file or a folder with its content; nothing happens when it is absent. */
  remove(root: FileRoot, path: string): Promise<void>;
  /** Names in a folder, sorted; empty when it is absent. Unfinished writes are not listed. */
  list(root: FileRoot, path: string): Promise<readonly string[]>;
}

/** A file's full name, "root/path"; throws on a path that would leave its root. */
export function fileKey(root: FileRoot, path: string): string {
  if (path.split('/').some((part) => part === '' || part === '.' || part === '..')) {
    throw new TypeError(`"${path}" is no path of a file.`);
  }
  return `${root}/${path}`;
}

/** The whole content in a buffer of its own. */
export async function copyOf(data: FileData): Promise<ArrayBuffer> {
  const parts: Blob[] = [];
  // Each chunk leaves the page's memory as it comes.
  for await (const part of partsOf(data)) parts.push(part);
  return new Blob(parts).arrayBuffer();
}

/** As blobs, which hold just the part that a chunk shows of its buffer; WebKit would write the whole buffer. */
export async function* partsOf(data: FileData): AsyncIterable<Blob> {
  if (data instanceof Blob) yield data;
  else if (typeof data === 'string' || data instanceof Uint8Array) yield new Blob([data as BlobPart]);
  else for await (const chunk of data) yield new Blob([chunk as BlobPart]);
}
