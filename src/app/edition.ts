/** What this build is: a reader with a local library, or the online catalogue. */
export type AppEdition = 'reader' | 'catalog';

/** The build fails on any other value. */
export const appEdition: AppEdition = import.meta.env.VITE_EDITION === 'catalog' ? 'catalog' : 'reader';
