/** A book's content and name, as it was chosen or as it lay in an archive. The page itself never loads the content. */
export interface BookFile {
  readonly bytes: Blob;
  readonly fileName: string;
}

/** In characters. A file may call itself anything. */
export const longestTitle = 200;
export const longestAuthor = 120;

/** A name without its folders, whichever way they are written. */
export function baseName(name: string): string {
  return name.replaceAll('\\', '/').split('/').at(-1)!;
}

/** Lower case, without the dot; empty when the name has none. */
export function extensionOf(name: string): string {
  const base = baseName(name);
  return base.includes('.') ? base.slice(base.lastIndexOf('.') + 1).toLowerCase() : '';
}

export function nameWithoutExtension(name: string): string {
  return baseName(name).replace(/\.[^.]+$/, '');
}

/** Whether a book may be inside the file rather than be the file. */
export function isBookArchiveName(name: string): boolean {
  return extensionOf(name) === 'zip';
}
