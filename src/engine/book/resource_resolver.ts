const scheme = /^[a-z][a-z0-9+.-]*:/i;

export const ResourceResolver = {
  /**
   * The archive path that a link points to, seen from the document at `base`; the empty text for a link without a path.
   * A link with a scheme comes back unchanged. No path leaves the archive: ".." stops at its root.
   */
  resolve(base: string, href: string): string {
    if (scheme.test(href)) return href;
    const fragment = href.indexOf('#');
    const path = decodePath((fragment < 0 ? href : href.slice(0, fragment)).trim()).replaceAll('\\', '/');
    if (path === '') return '';
    const segments = path.startsWith('/') ? [] : base.split('/').slice(0, -1);
    for (const segment of path.split('/')) {
      if (segment === '..') segments.pop();
      else if (segment !== '.' && segment !== '') segments.push(segment);
    }
    return segments.join('/');
  },
};

/** A name with a stray "%" in it is taken as it stands. */
function decodePath(path: string): string {
  if (!path.includes('%')) return path;
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
}
