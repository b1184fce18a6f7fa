/*
 * Pins the generated handles, the default pictures and the order in which display names are chosen
 * to fixed results, so that a change to the sums shows up.
 */
import { existsSync } from 'node:fs';
import { expect, test } from 'vitest';
import { defaultAvatarAsset, generateVunaHandle, resolveUserDisplayName } from './profile_display.ts';
import { MeProfile } from './user_profile.ts';

// For id `1` the picture is (5381 × 33 + 49) mod 12 = 177622 mod 12 = 10.
test.each([
  ['abc', 'vuna_3mtz3fzk', 3],
  ['1', 'vuna_a7e8n8m2', 10],
  ['\uFEFF 42\u0085', 'vuna_fqdm853v', 11],
  ['10001', 'vuna_aav7cu54', 3],
  [' ', 'vuna_reader', 0],
])('the account %j has its handle and a picture that is packaged', (userId, handle, avatar) => {
  const asset = defaultAvatarAsset(userId);
  expect([generateVunaHandle(userId), asset]).toEqual([handle, `assets/avatars/avatar-${avatar}.svg`]);
  // The path is relative, so the tests must run from the directory that holds `assets`.
  expect(existsSync(asset)).toBe(true);
});

test.each([
  [{ nickname: 'B', profile: { nickname: ' ', vuna_id: 'x' } }, 'B'],
  [{ nickname: 7, vuna_id: ' x ' }, 'x'],
  [{ nickname: '  ', vuna_id: '' }, 'vuna_fqdm853v'],
  [{ nickname: 'B', account_type: 'guest' }, '点击登录'],
])('the profile %j is shown as %s', (fields, name) => {
  const user = { id: '42', account_type: 'registered', phone_verified: false, password_set: false, providers: [] };
  expect(resolveUserDisplayName(MeProfile.fromJson({ ...user, ...fields }))).toBe(name);
});
