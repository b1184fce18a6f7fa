import { resolveSelectionLanguage } from '../../../common/selection_language.ts';
import type { HitMessage } from '../../../engine/reader/context/hit_message.ts';
import { textFragmentsOf } from '../../../engine/reader/place/text_fragments.ts';
import type { ReaderEngine } from '../../../engine/reader/reader_engine.ts';

/** In code points. */
const longestSample = 100;

const fixedSamples = new Map([
  ['zh', '放慢一点，享受阅读的时光。'],
  ['es', 'Disfruta de la lectura a tu propio ritmo.'],
  ['fr', 'Prenez le temps de savourer votre lecture.'],
  ['de', 'Genießen Sie das Lesen in Ihrem eigenen Tempo.'],
]);

type SampleHit = Pick<HitMessage, 'kind' | 'text' | 'context' | 'language'>;

/** What the reader hears to try the voice: the sentence of the last tap, else one of the page, else a fixed one. */
export async function speechSample(
  engine: ReaderEngine,
  bookLanguage: string,
  lastHit: HitMessage | undefined,
): Promise<{ readonly text: string; readonly language: string }> {
  const hit = lastHit && sentenceOf(lastHit) ? lastHit : await firstSentenceOnView(engine);
  const sample = hit
    ? sentenceOf(hit)
    : (fixedSamples.get(bookLanguage.split('-')[0]!) ?? 'Enjoy reading at your own pace.');
  // A foreign word doesn't make the sentence around it foreign.
  const hasOtherWords = hit?.kind === 'word' && /\p{L}/u.test(sample.replace(hit.text, ''));
  const language = resolveSelectionLanguage(bookLanguage, engine.currentSectionModel?.language, sample, {
    localLanguage: hasOtherWords ? undefined : hit?.language,
  });
  return { text: [...sample].slice(0, longestSample).join(''), language };
}

function sentenceOf({ kind, text, context }: SampleHit): string {
  return (kind === 'word' ? (context ?? text) : text).trim();
}

async function firstSentenceOnView(engine: ReaderEngine): Promise<SampleHit | undefined> {
  const fragments = engine.visibleFragments;
  if (fragments.length === 0) return undefined;
  const tester = engine.createHitTester(fragments);
  // Of two lines the first: the last one may end before the middle.
  const middles = textFragmentsOf(fragments).map(({ block, firstLine, lastLine, offset, rect }) => ({
    x: (rect.left + rect.right) / 2,
    y: offset.y + (block.lines[Math.floor((firstLine + lastLine) / 2)]?.baseline ?? 0),
  }));
  for (const middle of middles) {
    const hit = await tester.hit(middle, 'sentence');
    if (hit?.text.trim()) return { ...hit, kind: 'sentence' };
  }
  return undefined;
}
