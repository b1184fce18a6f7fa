/*
 * Checks what a finished onboarding leaves in a learning profile. Each row of the table answers on
 * a profile saved with en 2, fr 3 and es 1 and fr as the current language, submits, and compares
 * the profile written as one string, such as "fr: en2 fr4 es1". A language without a level is
 * printed as its bare code.
 */
import { expect, test } from 'vitest';
import { LearningProfile } from '../../../data/learning_profile.ts';
import { FakeDevice } from '../../../platform/testing/fake_device.ts';
import { OnboardingChoices } from './onboarding_choices.ts';

test.each<[string, boolean, (choices: OnboardingChoices) => unknown, string]>([
  ['a new level alone keeps the other languages', true, (c) => c.choose('fr', 4), 'fr: en2 fr4 es1'],
  ['"not sure" takes one level away', true, (c) => c.choose('fr', undefined), 'fr: en2 fr es1'],
  ['a language that is left takes its level along', false, (c) => c.toggle('fr'), 'en: en2 es1'],
  ['a new language comes last', false, (c) => [c.toggle('de'), c.choose('de', 5)], 'fr: en2 fr3 es1 de5'],
  ['the last language stays', false, (c) => ['en', 'fr', 'es'].map((code) => c.toggle(code)), 'es: es1'],
])('%s', async (_, levelOnly, answer, expected) => {
  const profile = new LearningProfile(new FakeDevice().preferences);
  const levels = new Map(Object.entries({ en: 2, fr: 3, es: 1 }));
  await profile.save('fr', { languages: [...levels.keys()], levels });
  const choices = new OnboardingChoices(profile, levelOnly);
  answer(choices);
  // Answers stay in the choices until submit, so a level written straight into the profile's map
  // would show here.
  expect(profile.levels).toEqual(levels);

  await choices.submit();
  const learned = profile.languages.map((code) => `${code}${profile.levelFor(code) ?? ''}`);
  expect(`${profile.current}: ${learned.join(' ')}`).toBe(expected);
  // A level must not outlive its language: every code with a level is also among the languages.
  expect(profile.languages).toEqual(expect.arrayContaining([...profile.levels.keys()]));
});

test('skipping leaves English without a level, whatever was tapped', async () => {
  const profile = new LearningProfile(new FakeDevice().preferences);
  const choices = new OnboardingChoices(profile, false);
  choices.toggle('fr');
  choices.choose('en', 3);
  await choices.skip();
  expect(profile).toMatchObject({ languages: ['en'], level: undefined, skipped: true, onboarded: true });
});
