/*
 * Drives a word card by hand through a test context and checks what it shows, saves and counts.
 * Two sources feed it: lookUp installs a dictionary and waits for its answer, and context.send
 * delivers events of the online meaning. Their order is the point of many cases, because the first
 * whole meaning from either source is the one that gets kept.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { TranslateDone } from '../../../data/translate/translate_events.ts';
import { VocabDraft } from '../../../data/vocab/vocab_draft.ts';
import type { DictEntry } from '../../../dict/dict_entry.ts';
import { refusal, settle, TestCardContext, testHit } from '../testing/card_in_tests.ts';
import { WordCardState } from './word_card_state.ts';

/**
 * With surfaceForm set, the card reports word as the base form; without it baseForm would be
 * undefined.
 */
const entry: DictEntry = {
  word: 'prince',
  phonetic: 'prins',
  translation: 'n. 王子',
  surfaceForm: 'princes',
  examples: [],
};
/**
 * One more than the two examples that a card shows, so the cut can be seen.
 */
const examples = ['a', 'b', 'c'].map((source) => ({ source, translation: '译' }));
/**
 * The spaces around the text must not reach the saved gloss, which is expected as '亲王'.
 */
const done: TranslateDone = { kind: 'done', text: ' 亲王 ', detail: { phonetic: 'prɪnsɪz', examples } };

// Vitest runs a function returned by beforeEach as a cleanup, and a spy is a function, so void
// drops it.
beforeEach(() => void vi.spyOn(console, 'debug').mockImplementation(() => {}));

/**
 * Each lookUp call passes a new dictionary object. The same object twice would make setDictionary
 * return early, without a lookup.
 */
function open({ word = 'princes', aiRefine = true } = {}) {
  const context = new TestCardContext(testHit('word', word, { context: 'The princes came.' }));
  const card = new WordCardState(context, { aiRefine });
  const lookUp = async (found: DictEntry | undefined) => {
    card.setDictionary({ lookup: async () => found });
    await settle();
  };
  return { context, card, lookUp };
}

test('the entry is saved and counted once, whatever comes after it', async () => {
  const { context, card, lookUp } = open();
  await lookUp(entry);
  await context.send('亲', done);
  const { sourceLang, bookId } = context;
  // The gloss is the dictionary's, since no online text was whole when the entry came.
  const said = { surface: 'princes', gloss: 'n. 王子', contextSentence: 'The princes came.', sourceLang, bookId };
  expect(context.vocabRepository.add.mock.calls).toEqual([[new VocabDraft(said)]]);
  expect(context.onTranslated).toHaveBeenCalledOnce();
  expect([card.phonetic, card.baseForm]).toEqual(['prins', 'prince']);
});

// The last column serves twice: its items are the expected saves, and its length is the expected
// count of views.
test.each([
  ['is saved with the whole online meaning', done, ['亲王']],
  ['is not saved when the meaning breaks off', refusal(undefined, { network: true }), []],
])('a word without an entry %s', async (_, last, glosses) => {
  const { context, lookUp } = open();
  await lookUp(undefined);
  // A piece of text alone is not a whole meaning, so nothing may be kept yet.
  await context.send('亲');
  await context.send(last);
  expect(context.savedGlosses).toEqual(glosses);
  expect(context.onTranslated).toHaveBeenCalledTimes(glosses.length);
});

test('a save that failed is made again with the next meaning', async () => {
  const { context, lookUp } = open();
  context.vocabRepository.add.mockRejectedValueOnce(new Error('full'));
  await lookUp(entry);
  await context.send(done);
  // The failed attempt is listed too. It cleared the card's saved mark, which let the online
  // meaning try again.
  expect(context.savedGlosses).toEqual(['n. 王子', '亲王']);
});

test('a word of more than 200 units is counted but not saved', async () => {
  // One unit above the limit of 200. Counting comes before the length check, so the view still
  // counts; without aiRefine no request is made.
  const { context, lookUp } = open({ word: 'a'.repeat(201), aiRefine: false });
  await lookUp(entry);
  expect([context.savedGlosses, context.requests]).toEqual([[], []]);
  expect(context.onTranslated).toHaveBeenCalledOnce();
});

test('a card that is closed as soon as its meaning shows has saved and counted it', async () => {
  const { context, card, lookUp } = open();
  // The listener closes the card in the middle of its own notification. Keeping the meaning
  // afterwards depends on the context being current, not on the card being open.
  card.addListener(() => card.entry && card.dispose());
  await lookUp(entry);
  expect(context.savedGlosses).toEqual(['n. 王子']);
  expect(context.onTranslated).toHaveBeenCalledOnce();
});

test.each(['closed', 'of another reader'])('a card that is %s saves and counts nothing', async (how) => {
  const { context, card, lookUp } = open();
  // Not awaited yet: the card must be closed, or the reader replaced, while the lookup is still
  // pending.
  const answered = lookUp(entry);
  if (how === 'closed') card.dispose();
  else context.isCurrent.mockReturnValue(false);
  await answered;
  await context.send(done);
  expect(context.savedGlosses).toEqual([]);
  expect(context.onTranslated).not.toHaveBeenCalled();
  // Closing ends the online request; a change of reader only stops the records.
  expect(context.requests[0]!.events.ended).toBe(how === 'closed');
});

test('each new dictionary is asked, and only the newest answers; the service is asked once', async () => {
  const { context, card, lookUp } = open();
  const seen = [card.lookup];
  card.setDictionary('none');
  seen.push(card.lookup);
  card.setDictionary({ lookup: () => Promise.reject(new Error('damaged')) });
  await settle();
  seen.push(card.lookup);
  // This entry arrives after the next dictionary has been set, so the card must drop it.
  card.setDictionary({ lookup: () => settle().then(() => entry) });
  await lookUp(undefined);
  seen.push(card.lookup);
  expect(seen).toEqual(['waiting', 'noDictionary', 'failed', 'noEntry']);
  expect(context.requests).toHaveLength(1);
});

test('a form sounds as the dictionary or the service has it, and never as its base form', async () => {
  const { context, card, lookUp } = open();
  const heard = () => [card.phonetic, card.basePhonetic];
  // The base form's sound is offered separately and must not pass for that of "princes".
  await lookUp({ ...entry, phonetic: undefined, basePhonetic: 'prɪns' });
  const seen = [heard()];
  await context.send(done);
  seen.push(heard());
  // Now the entry has a sound for the form itself, which beats the service's and hides the base
  // form's.
  await lookUp({ ...entry, phonetic: 'ˈprɪnsɪz', basePhonetic: 'prɪns' });
  expect([...seen, heard()]).toEqual([
    [undefined, 'prɪns'],
    ['prɪnsɪz', 'prɪns'],
    ['ˈprɪnsɪz', undefined],
  ]);
});

test("online examples wait for the dictionary and give way to the dictionary's own", async () => {
  const { context, card, lookUp } = open();
  // The online examples are here already, but the lookup is still waiting, so none show that might
  // be replaced a moment later.
  await context.send(done);
  expect(card.aiExamples).toEqual([]);
  await lookUp({ ...entry, phonetic: undefined });
  expect([card.aiExamples, card.phonetic]).toEqual([examples.slice(0, 2), 'prɪnsɪz']);
  await lookUp({ ...entry, examples: ['x', 'y', 'z'].map((en) => ({ en, zh: '译' })) });
  expect([card.aiExamples, card.dictionaryExamples.map(({ source }) => source)]).toEqual([[], ['x', 'y']]);
});
