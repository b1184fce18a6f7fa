/*
 * Tests the panel state against a real ReaderSettingsController, with spies in place of the host's
 * callbacks.
 */
import { expect, test, vi } from 'vitest';
import { ReaderSettings, type ReaderSettingsFields } from '../../../engine/settings/reader_settings.ts';
import { ReaderSettingsController } from '../../../engine/settings/reader_settings_controller.ts';
import { TranslationSettingsPanelState } from './translation_settings_state.ts';

function opened(settings: Partial<ReaderSettingsFields> = {}) {
  const host = {
    controller: new ReaderSettingsController(undefined, new ReaderSettings(settings)),
    onSubPageChanged: vi.fn(),
    onPreview: vi.fn(async () => true),
    onStopPreview: vi.fn(),
  };
  // The host is spread beside the state, so a test can read the same controller and spies that the
  // state calls.
  return { ...host, state: new TranslationSettingsPanelState(host) };
}

test('the rate snaps to its steps, and only a new step silences speech', () => {
  const { state, controller, onStopPreview } = opened({ ttsRate: 0.83 });
  // In steps of 0.05 all three land on 0.9: 0.88 * 20 = 17.6 rounds to 18, as do 17.8 and 18.2.
  // The second and third therefore change nothing and must not stop speech again.
  for (const rate of [0.88, 0.89, 0.91]) state.changeRate(rate);
  expect(controller.settings.ttsRate).toBe(0.9);
  expect(onStopPreview).toHaveBeenCalledOnce();
});

test('restoring silences speech and leaves the other settings alone', async () => {
  const { state, controller } = opened({ fontSize: 25, targetLang: 'en', ttsRate: 1.2, tripleTapAction: 'none' });
  await state.startPreview();
  expect(state.preview).toBe('started');
  state.reset();
  expect(state.preview).toBe('none');
  expect(controller.settings).toEqual(new ReaderSettings({ fontSize: 25 }));
});

test('a sample that fails says so, unless the reader has gone on to another page', async () => {
  const { state, onPreview } = opened();
  onPreview.mockRejectedValue(new Error('No voice.'));
  await state.startPreview();
  expect(state.preview).toBe('failed');
  // Not awaited yet: the page changes while the sample is pending, so its failure arrives
  // outdated.
  const late = state.startPreview();
  state.open('language');
  await late;
  expect(state.preview).toBe('none');
});
