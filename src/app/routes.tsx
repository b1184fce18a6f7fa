import { lazyPage } from './lazy_page.tsx';

// The only place that knows where the features' pages are.
export const ShelfPage = lazyPage(async () => (await import('../features/shelf/shelf_page.tsx')).ShelfPage);
export const MePage = lazyPage(async () => (await import('../features/me/me_page.tsx')).MePage);
export const PlainReaderPage = lazyPage(
  async () => (await import('../features/reader/plain_reader_page.tsx')).PlainReaderPage,
);
