import { lazy } from 'react';

// The only place that knows where the features' pages are. Each is loaded when it is first shown.
export const ShelfPage = lazy(async () => ({ default: (await import('../shelf/shelf_page.tsx')).ShelfPage }));
export const MePage = lazy(async () => ({ default: (await import('../me/me_page.tsx')).MePage }));
