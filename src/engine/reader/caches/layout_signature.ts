import type { ReaderSettings } from '../../settings/reader_settings.ts';

/** The settings that move page breaks, as a key for what is kept of one layout. */
export function layoutSignature(settings: ReaderSettings): string {
  const { fontSize, marginPreset, lineHeightPreset, fontFamily, textIndent, paragraphSpacing, pageMode } = settings;
  const size = Number.isInteger(fontSize) ? `${fontSize}.0` : fontSize;
  return [size, marginPreset, lineHeightPreset, fontFamily, textIndent, paragraphSpacing, pageMode].join('|');
}
