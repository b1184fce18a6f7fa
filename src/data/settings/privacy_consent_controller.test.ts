/*
 * Runs the consent controller against a fake device's preferences, with fixed required versions
 * and a fixed clock. The cases cover how a stored record is judged at construction, how accepted
 * versions are merged and stored, what a failed write leaves behind, and how overlapping
 * confirmations are refused. A second controller on a restarted device shows what outlasts the
 * run.
 */
import { expect, test } from 'vitest';
import { FakeDevice } from '../../platform/testing/fake_device.ts';
import { Faults } from '../../platform/testing/faults.ts';
import { PolicyVersions } from './policy_versions.ts';
import { PrivacyConsentController } from './privacy_consent_controller.ts';

const required = new PolicyVersions('2026-11-19', '2026-11-09');
const key = 'vuna.privacy_consent.v1';
const now = () => new Date('2026-12-26T08:00:00Z');

const controller = (device: FakeDevice, versions = required) =>
  new PrivacyConsentController(device.preferences, versions, now);

// The last two columns are the expected given and outdated. A record that can't be read in full
// counts as no acceptance, so both are false; only a valid but older one is outdated.
test.each([
  ['nothing', undefined, false, false],
  ['the same versions', '{"privacy":"2026-11-19","terms":"2026-11-09"}', true, false],
  ['later versions', '{"privacy":"2027-01-01","terms":"2026-11-10"}', true, false],
  ['one side older', '{"privacy":"2027-01-01","terms":"2026-11-08"}', false, true],
  ['a day that never was', '{"privacy":"2027-02-30","terms":"2026-11-09"}', false, false],
  ['a damaged record', '{"privacy":', false, false],
  ['another form', '[1]', false, false],
])('a stored record of %s', async (_, stored, given, outdated) => {
  const device = new FakeDevice();
  if (stored) await device.preferences.set(key, stored);
  // The record must be stored before this, as the constructor reads it.
  const consent = controller(device);
  expect([consent.given, consent.outdated]).toEqual([given, outdated]);
  expect(consent.acceptedVersions !== undefined).toBe(given);
});

// Privacy stays at the stored 2027-01-01, while terms rise from 2026-01-01 to the required
// 2026-11-09.
test('an acceptance is stored with its time and keeps the newer of each side', async () => {
  const device = new FakeDevice();
  await device.preferences.set(key, '{"privacy":"2027-01-01","terms":"2026-01-01"}');
  await controller(device).accept();
  const stored = device.restart().preferences.getString(key)!;
  expect(JSON.parse(stored)).toEqual({
    privacy: '2027-01-01',
    terms: '2026-11-09',
    acceptedAt: '2026-12-26T08:00:00.000Z',
  });
});

test('consent that can not be stored holds for this run; newer versions that can not be stored do not', async () => {
  const device = new FakeDevice(new Faults('stop', 1));
  const consent = controller(device);
  expect(await consent.accept()).toBe(false);
  expect(consent.given).toBe(true);
  // Here storing comes before the change in memory, so the rejection leaves the versions from
  // accept in force.
  await expect(consent.acceptUpdated(new PolicyVersions('2027-01-01', '2027-01-01'))).rejects.toThrow('Test fault');
  expect(consent.acceptedVersions).toEqual(required);
  expect(controller(device.restart()).given).toBe(false);
});

test('one acceptance is recorded at a time', async () => {
  const consent = controller(new FakeDevice());
  const newer = new PolicyVersions('2027-01-01', '2026-11-09');
  // Not awaited on purpose: the call has already set its busy flag when it returns the promise, so
  // the second one meets it.
  const first = consent.acceptUpdated(newer);
  await expect(consent.acceptUpdated(newer)).rejects.toThrow('Policy confirmation in progress');
  await first;
  expect(consent.acceptedVersions?.covers(newer)).toBe(true);
});
