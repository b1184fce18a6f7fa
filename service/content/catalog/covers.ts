import type { SampleBook } from './sample_book.ts';

const colours = ['#1f4e5f', '#8c3b2e', '#2f5d46', '#4b3f72', '#9a6420', '#7a2f4f', '#27406b', '#5b5f2a', '#3d3a38'];

/** Some books have none and some a square one, as in any real catalogue. */
export function hasCover(book: SampleBook): boolean {
  return book.cover !== undefined || Number(book.id) % 11 !== 0;
}

export function drawCover({ id, title, author }: SampleBook): string {
  const number = Number(id);
  const height = number % 13 === 0 ? 420 : 600;
  const lines = (text: string, length: number, top: number, size: number) =>
    wrap(text, length).map((line, i) => `<text x="210" y="${top + i * size * 1.2}" font-size="${size}">${line}</text>`);
  return `<svg xmlns="http://www.w3.org/2000/svg" width="420" height="${height}" viewBox="0 0 420 ${height}">
<rect width="420" height="${height}" fill="${colours[number % colours.length]}"/>
<circle cx="${70 + (number % 5) * 70}" cy="${height + 20}" r="${150 + (number % 4) * 30}" fill="#fff" opacity=".12"/>
<rect x="20" y="20" width="380" height="${height - 40}" fill="none" stroke="#f6ecd6" stroke-width="2" opacity=".6"/>
<g fill="#f6ecd6" font-family="Georgia, serif" text-anchor="middle">
${[...lines(title, 14, height * 0.24, 44), ...lines(author, 24, height - 84, 24)].join('\n')}
</g>
</svg>`;
}

function wrap(text: string, length: number): string[] {
  const lines: string[] = [];
  for (const word of text.split(' ')) {
    if (lines.length > 0 && lines.at(-1)!.length + word.length < length) lines[lines.length - 1] += ` ${word}`;
    else lines.push(word);
  }
  return lines;
}
