/*
 * Checks the speech service against a fake engine that records its calls and can be told how to
 * answer the next one. The cases cover requests that overtake each other, stopping during
 * preparation, and an engine that refuses, fails or stays silent. The last test covers the choice
 * of locale and voice.
 */
import { expect, test, vi } from 'vitest';
import { chooseVoice, type SpeechEngine } from '../platform/speech.ts';
import { SystemTtsService } from './system_tts_service.ts';
import { ttsLocaleFor } from './tts_locale.ts';

class FakeEngine implements SpeechEngine {
  readonly calls: string[] = [];
  /**
   * One callback for each text that reached the engine, in that order; calling one plays the end
   * of that text.
   */
  readonly ends: (() => void)[] = [];
  /** Stands in for the engine's next answer to a call. */
  answers: Partial<Record<'stop' | 'language' | 'speak', () => Promise<boolean>>> = {};

  stop = async () => void (await this._answer('stop', ''));
  setLanguage = async (locale: string) => void (await this._answer('language', ` ${locale}`));
  setSpeechRate = async (rate: number) => void this.calls.push(`rate ${rate}`);
  speak = async (text: string, onEnd: () => void) => {
    this.ends.push(onEnd);
    return this._answer('speak', ` ${text}`);
  };

  private async _answer(name: 'stop' | 'language' | 'speak', details: string): Promise<boolean> {
    this.calls.push(name + details);
    const answer = this.answers[name];
    // Removed before use, so a prepared answer serves a single call and later ones get true again.
    delete this.answers[name];
    return answer ? answer() : true;
  }
}

function setUp() {
  const engine = new FakeEngine();
  return { engine, service: new SystemTtsService(() => engine) };
}

test('of two quick requests only the second is heard, and its end is the one that counts', async () => {
  const { engine, service } = setUp();
  const both = [service.speak('one', 'fr', 1), service.speak('two', 'en-GB', 0.85)];
  expect(await Promise.all(both)).toEqual([false, true]);
  // "one" never reaches the engine: the second request has raised the generation before the first
  // one's step runs. The service turns en-GB into en-US.
  expect(engine.calls).toEqual(['stop', 'language en-US', 'rate 0.85', 'speak two']);

  expect(await service.speak('three', 'en', 1)).toBe(true);
  // This is the end of "two", which "three" has replaced, so it must not clear `speaking`.
  engine.ends[0]!();
  // Blank text returns before the generation is raised, so "three" goes on being spoken.
  expect(await service.speak('  ', 'en', 1)).toBe(false);
  expect(service.speaking.value).toBe(true);
  engine.ends[1]!();
  expect(service.speaking.value).toBe(false);
});

test('stopping ends what is being prepared', async () => {
  const { engine, service } = setUp();
  let answer: (value: boolean) => void = () => {};
  engine.answers.language = () => new Promise((resolve) => (answer = resolve));
  const spoken = service.speak('text', 'en', 1);
  await vi.waitFor(() => expect(engine.calls).toContain('language en-US'));
  // Not awaited yet: the engine's stop queues behind the step that still waits for its language
  // answer.
  const stopped = service.stop();
  answer(true);
  await stopped;
  expect([await spoken, engine.calls.at(-1), service.speaking.value]).toEqual([false, 'stop', false]);
});

test('a refusal, a failure or an engine that never answers holds up nothing', async () => {
  vi.useFakeTimers();
  const { engine, service } = setUp();
  for (const trouble of [async () => false, () => Promise.reject(new Error()), () => new Promise<boolean>(() => {})]) {
    engine.answers.speak = trouble;
    const spoken = service.speak('text', 'en', 1);
    // Matches the service's time limit, which the third, never settling answer has to run into.
    await vi.advanceTimersByTimeAsync(5000);
    expect([await spoken, service.speaking.value]).toEqual([false, false]);
  }
  expect(engine.calls.at(-1)).toBe('stop');
  // The queue still works after all three troubles.
  expect(await service.speak('text', 'en', 1)).toBe(true);
  vi.useRealTimers();
});

test('each language has its locale and its voice', () => {
  const codes = ['zh-HK', 'zh-Hans', 'de', 'pt', 'constructor'];
  // "constructor" exists on every plain object's prototype, so it shows that only the table's own
  // entries count.
  expect(codes.map(ttsLocaleFor)).toEqual(['zh-TW', 'zh-CN', 'de-DE', 'pt', 'constructor']);
  const voices = [
    { lang: 'en-GB', localService: true },
    { lang: 'en-US', localService: false },
    { lang: 'es_MX', localService: true },
    { lang: 'en_US', localService: true },
    { lang: 'cmn', localService: true },
  ];
  const chosen = ['en-US', 'es-ES', 'zh-CN', 'fr-FR'].map((locale) => chooseVoice(voices, locale));
  // A local en_US beats the remote en-US, es-ES settles for es_MX, zh-CN accepts cmn, and French
  // finds nothing.
  expect(chosen).toEqual([voices[3], voices[2], voices[4], undefined]);
});
