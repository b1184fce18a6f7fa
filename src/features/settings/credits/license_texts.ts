import dictionary from '../../../../assets/dict/LICENSE.txt?raw';
import fonts from '../../../../assets/fonts/LICENSE.txt?raw';
import canvasKitParts from './canvaskit_parts.txt?raw';
import saxes from './saxes_license.txt?raw';

// Fixed when the app is built; a test sees that no package of the app is missing.
const ofPackages = import.meta.glob<string>(
  '../../../../node_modules/{@sqlite.org/sqlite-wasm,canvaskit-wasm,css-tree,css-what,entities,fflate,idb,mdn-data,parse5,react,source-map-js,xmlchars}/LICENSE*',
  { query: '?raw', import: 'default', eager: true, exhaustive: true },
);

/** By the name of a package, or of a folder of the app's own files. */
export const licenseTexts: Readonly<Record<string, string>> = {
  dictionary,
  fonts,
  // Its package names the licence, but holds no text.
  saxes,
  // The package of CanvasKit holds Skia's text alone.
  canvasKitParts,
  ...Object.fromEntries(
    Object.entries(ofPackages).map(([path, text]) => [/.*node_modules\/(.+)\/LICENSE/.exec(path)![1], text]),
  ),
};
