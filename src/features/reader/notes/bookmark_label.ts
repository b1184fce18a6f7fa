import { clamp } from '../../../common/clamp.ts';

/** Chapter, percentage and first words, as far as they are known. */
export function bookmarkPositionLabel(
  chapterTitle: string | undefined,
  snippet: string | undefined,
  fraction: number,
): string {
  const chapter = cut(chapterTitle?.trim() ?? '', 60);
  const percent = `${Math.round(clamp(fraction, 0, 1) * 100)}%`;
  return cut([chapter, percent, bookmarkSnippetText(snippet)].filter(Boolean).join(' · '), 200);
}

function bookmarkSnippetText(text = ''): string {
  const whole = text.replace(/\s+/g, ' ').trim();
  const start = cut(whole, 120);
  return start === whole ? whole : `${start}…`;
}

function cut(text: string, codePoints: number): string {
  return [...text].slice(0, codePoints).join('');
}
