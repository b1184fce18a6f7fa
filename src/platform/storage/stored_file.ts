/** For workers: a file of the browser's private file system by its full name. Rejects when there is none. */
export async function storedFile(key: string): Promise<FileSystemFileHandle> {
  const parts = key.split('/');
  let folder = await navigator.storage.getDirectory();
  for (const name of parts.slice(0, -1)) folder = await folder.getDirectoryHandle(name);
  return folder.getFileHandle(parts.at(-1)!);
}
