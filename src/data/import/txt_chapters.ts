/** One chapter of a plain-text book; its lines end with "\n". */
export interface TxtChapter {
  readonly title: string;
  readonly text: string;
}

export const heading =
  /^\s{0,4}(第[0-9零一二三四五六七八九十百千万两]+[章节卷回部篇][^\n。，；！？]{0,30}|[Cc][Hh][Aa][Pp][Tt][Ee][Rr]\s+[\dIVXLC]+[^\n。，；！？.!;?]{0,40}|楔子|序章|序言|序幕|引子|尾声|后记|番外[^\n。，；！？]{0,20})\s*$/;

/** Characters in a section of a text without chapters. */
const sectionLength = 4000;

/** Cuts a text at its chapter headings, or into sections of even length when it has none; empty for a blank text. */
export function splitTxtChapters(text: string): readonly TxtChapter[] {
  const lines = text.replace(/\r\n?/g, '\n').split('\n');
  const chapters: TxtChapter[] = [];
  let title: string | undefined;
  let start = 0;
  const close = (end: number) => {
    const body = lines.slice(start, end).join('\n').trim();
    if (body !== '') chapters.push({ title: title ?? '卷首', text: body });
  };
  lines.forEach((line, i) => {
    if (!heading.test(line)) return;
    close(i);
    title = line.trim();
    start = i + 1;
  });
  close(lines.length);
  return title === undefined ? splitIntoSections(lines.join('\n')) : chapters;
}

function splitIntoSections(text: string): readonly TxtChapter[] {
  const sections: TxtChapter[] = [];
  let section = '';
  const close = () => {
    if (section !== '') sections.push({ title: `第${sections.length + 1}节`, text: section.trim() });
    section = '';
  };
  for (const piece of text.split(/\n\s*\n/).map((part) => part.trim())) {
    if (piece === '') continue;
    if (section !== '' && section.length + piece.length > sectionLength) close();
    section += `${piece}\n`;
  }
  close();
  return sections;
}
