import { expect, test } from 'vitest';
import { FakeDevice } from '../platform/testing/fake_device.ts';
import { LearningProfile } from './learning_profile.ts';

async function read(stored: unknown) {
  const { preferences } = new FakeDevice();
  const text = typeof stored === 'string' ? stored : JSON.stringify(stored);
  if (stored !== undefined) await preferences.set('vuna.learning.v1', text);
  const profile = new LearningProfile(preferences);
  await profile.load();
  const { current, languages, levels, level, onboarded } = profile;
  return { current, languages: languages.join(' '), levels: [...levels].join(' '), level, onboarded };
}

test.each<[string, unknown, Partial<Awaited<ReturnType<typeof read>>>]>([
  ['nothing', undefined, { current: 'en', languages: '', levels: '', level: undefined, onboarded: false }],
  ['a damaged record', '{', { current: 'en', onboarded: false }],
  [
    'the older form',
    { lang: 'fr', level: 3 },
    { current: 'fr', languages: 'fr', levels: 'fr,3', level: 3, onboarded: true },
  ],
  ['odd levels', { levels: { en: 0, ' de ': '2', '': 4 } }, { levels: 'de,2', onboarded: false }],
  ['a level of its own', { current: 'en', level: 1, levels: { en: 4 } }, { level: 4 }],
  ['questions waved away', { skipped: true }, { onboarded: true }],
])('a profile from %s', async (_, stored, expected) => expect(await read(stored)).toMatchObject(expected));

test('a saved profile holds at once and after a restart', async () => {
  const device = new FakeDevice();
  const profile = new LearningProfile(device.preferences);
  await profile.save('fr', {
    languages: ['en'],
    levels: new Map([
      ['en', 2],
      ['fr', 4],
    ]),
  });
  await profile.save('en', { clearLevel: true });
  await profile.save('de', { level: 5 });
  for (const each of [profile, new LearningProfile(device.restart().preferences)]) {
    await each.load();
    expect([each.current, each.languages.join(' '), [...each.levels].join(' ')]).toEqual([
      'de',
      'en fr de',
      'fr,4 de,5',
    ]);
    expect([each.level, each.levelFor('fr'), each.levelFor('en'), each.onboarded, each.skipped]).toEqual([
      5,
      4,
      undefined,
      true,
      false,
    ]);
  }
});
