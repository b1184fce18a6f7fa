/** What this build is: a reader with a local library, or the online catalogue. */
export type AppEdition = 'reader' | 'catalog';

/** The build fails on any other value. */
export const appEdition: AppEdition = import.meta.env.VITE_EDITION === 'catalog' ? 'catalog' : 'reader';

/** Whose phones this build is for, whatever it runs on: the service and the kits of a native app ask for it. */
export const appPlatform = import.meta.env.VITE_PLATFORM === 'ios' ? 'ios' : 'android';
