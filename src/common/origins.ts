const own = globalThis.location?.origin ?? 'http://localhost';

/** Where the online service answers, and where its web site is: the page's own address unless the build says otherwise. */
export const apiOrigin = import.meta.env?.VITE_API_ORIGIN || own;
export const siteOrigin = import.meta.env?.VITE_SITE_ORIGIN || own;
