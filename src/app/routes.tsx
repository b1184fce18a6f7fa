import { lazyPage } from './lazy_page.tsx';

// The only place that knows where the features' pages are.
export const ShelfPage = lazyPage(async () => (await import('../shelf/shelf_page.tsx')).ShelfPage);
export const MePage = lazyPage(async () => (await import('../me/me_page.tsx')).MePage);
export const PlainReaderPage = lazyPage(async () => (await import('../reader/plain_reader_page.tsx')).PlainReaderPage);
