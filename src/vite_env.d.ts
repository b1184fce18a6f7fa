interface ImportMetaEnv {
  readonly VITE_EDITION?: string;
  readonly VITE_API_ORIGIN?: string;
  readonly VITE_SITE_ORIGIN?: string;
}
