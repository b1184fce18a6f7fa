import { beforeEach, expect, test, vi } from 'vitest';
import type { TranslateDone } from '../../../data/translate/translate_events.ts';
import { VocabDraft } from '../../../data/vocab/vocab_draft.ts';
import { VocabQueuedException } from '../../../data/vocab/vocab_repository.ts';
import { refusal, settle, TestCardContext, testHit } from '../testing/card_in_tests.ts';
import { SentenceCardState } from './sentence_card_state.ts';

const done: TranslateDone = { kind: 'done', text: '', detail: undefined };

beforeEach(() => void vi.spyOn(console, 'debug').mockImplementation(() => {}));

function open({ text = 'He came.', bookKey = 'imp_1' } = {}) {
  const context = new TestCardContext(testHit('paragraph', text), bookKey);
  const card = new SentenceCardState(context);
  return { context, card, saver: card.saver };
}

test.each([
  ['imp_1', 'device'],
  ['demo', 'device'],
  ['42', 'vocabulary'],
])('an excerpt of the book "%s" goes to the %s, once', async (bookKey, place) => {
  const { context, saver } = open({ bookKey });
  await context.send('他来了。', done);
  expect(await Promise.all([saver.save(), saver.save()])).toEqual(['saved', undefined]);
  const { hit, sourceLang, bookId } = context;
  const source = { surface: hit.text, contextCfi: hit.cfi, sourceLang, bookId };
  const draft = new VocabDraft({ ...source, gloss: '他来了。', entryType: 'paragraph' });
  expect(context.excerpts.save.mock.calls).toEqual(place === 'device' ? [[bookKey, draft]] : []);
  expect(context.vocabRepository.add.mock.calls).toEqual(place === 'device' ? [] : [[draft]]);
  expect(context.onSaved).toHaveBeenCalledOnce();
  expect(context.onTranslated).toHaveBeenCalledOnce();
});

test.each([
  ['gets the whole translation later', done, ['', '他来了。']],
  ['stays without a translation that broke off', refusal(undefined), ['']],
])('an excerpt that is saved early %s', async (_, last, glosses) => {
  const { context, saver } = open();
  await context.send('他来');
  await saver.save();
  await context.send('了。', last);
  expect(context.savedGlosses).toEqual(glosses);
  expect(context.onSaved).toHaveBeenCalledOnce();
});

test('a slow save outlives its card, and takes in the translation that ended meanwhile', async () => {
  const { context, card, saver } = open();
  let finish = () => {};
  context.excerpts.save.mockReturnValueOnce(new Promise((resolve) => (finish = resolve)));
  const saved = saver.save();
  await context.send('他来了。', done);
  card.dispose();
  finish();
  expect(await saved).toBe('saved');
  expect(context.savedGlosses).toEqual(['', '他来了。']);
  expect(context.onSaved).toHaveBeenCalledOnce();
});

test.each([
  ['😀'.repeat(2000), undefined, 'saved', 'saved'],
  ['a'.repeat(2001), undefined, 'tooLong', 'idle'],
  ['a', new VocabQueuedException(new VocabDraft({})), 'queued', 'queued'],
  ['a', new Error('full'), 'failed', 'idle'],
])('save %# tells how it ended', async (text, error, outcome, state) => {
  const { context, saver } = open({ text, bookKey: '42' });
  if (error) context.vocabRepository.add.mockRejectedValue(error);
  expect([await saver.save(), saver.state]).toEqual([outcome, state]);
  expect(context.onSaved).toHaveBeenCalledTimes(state === 'idle' ? 0 : 1);
});

test('nothing is saved once the book is of another reader', async () => {
  const { context, saver } = open();
  context.isCurrent.mockReturnValue(false);
  expect([await saver.save(), context.savedGlosses]).toEqual([undefined, []]);
});

test('an empty translation is not counted', async () => {
  const { context } = open();
  await context.send(' ', done);
  expect(context.onTranslated).not.toHaveBeenCalled();
});

test('another target language asks anew and leaves the excerpt saved; other settings change nothing', async () => {
  const { context, card, saver } = open();
  const { settings, requests } = context;
  await context.send('他');
  await saver.save();
  await settings.update(settings.settings.copyWith({ ttsRate: 1 }));
  await settings.update(settings.settings.copyWith({ targetLang: 'en' }));
  await settle();
  expect(requests.map(({ request, events }) => [request.targetLang, events.ended])).toEqual([
    ['zh', true],
    ['en', false],
  ]);
  expect([card.translation.state, saver.state]).toEqual([{ kind: 'streaming', text: '' }, 'saved']);
});
