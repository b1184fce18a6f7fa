/*
 * Puts stored texts with bad parts on a fake device and checks what new preferences make of them.
 * The text has to be stored first, because the constructor is the one place that reads it.
 */
import { expect, test } from 'vitest';
import { FakeDevice } from '../../platform/testing/fake_device.ts';
import { ReadingGuidePreferences } from './reading_guide_preferences.ts';

// A language that isn't a string gives up the levels too, so the sound French level of the third
// case is lost.
test.each([
  ['{"language":"fr","levels":{"fr":3,"de":0,"ja":"2"}}', 'fr', [3, undefined, undefined]],
  ['{"language":"","levels":[3]}', '', [undefined, undefined, undefined]],
  ['{"language":7,"levels":{"fr":3}}', 'en', [undefined, undefined, undefined]],
  ['{"cut', 'en', [undefined, undefined, undefined]],
])('of %s the sound part is taken', async (stored, language, levels) => {
  const { preferences } = new FakeDevice();
  await preferences.set('vuna.reading_guide.preferences.v1', stored);
  const read = new ReadingGuidePreferences(preferences);
  expect([read.language, ['fr', 'de', 'ja'].map((tag) => read.levelFor(tag))]).toEqual([language, levels]);
});
