const buildText = import.meta.env?.VITE_BUILD_NUMBER?.trim() ?? '';

/** Which build of the app this is. */
export const appPackage = {
  version: import.meta.env?.VITE_VERSION ?? '1.0.0',
  /** None unless the build was given one: a made-up number could one day be too old, and lock everybody out. */
  buildNumber: /^0*[1-9]\d*$/.test(buildText) ? Number(buildText) : undefined,
} as const;
