/*
 * Checks that the readers of sign-in replies accept a reply at the edges of what is allowed and
 * refuse it once a single field is wrong. `replies` pairs a reader with a good reply; a row of the
 * table names one of those pairs, the fields to lay over the reply and the message expected.
 */
import { expect, test } from 'vitest';
import { capabilitiesFor } from '../../../service/calls/verification.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { AuthIdentities } from '../session/auth_identities.ts';
import { AuthCapabilities } from './auth_capabilities.ts';
import { AuthAttempt, AuthVerification, DeviceSelection } from './auth_replies.ts';

/**
 * 43 characters is the shortest secret shown to pass; the table refuses 42. The attempt below uses
 * 128, where 129 is refused.
 */
const secret = 's'.repeat(43);
const time = '2027-01-01T00:00:00Z';
/**
 * In capitals, so the readers must take a UUID in either case.
 */
const id = crypto.randomUUID().toUpperCase();
const device = { id, name: '', platform: 'ios', last_seen_at: time, current: false, online: false };
const identity = { id: '7', provider: 'phone', display_hint: '', verified_at: time, can_unbind: false };
const wechat = { provider: 'wechat', enabled: true, reason: 'available' };

/**
 * The good replies sit on the limits deliberately: null for `state` and `nonce`, a version of 0, a
 * cache age of 0, no phone regions and an empty display hint.
 */
const replies = {
  attempt: [
    AuthAttempt,
    { attempt_id: id, attempt_secret: 's'.repeat(128), expires_at: time, state: null, nonce: null },
  ],
  verdict: [
    AuthVerification,
    {
      login_ticket: secret,
      expires_at: time,
      disposition: 'login_existing',
      identity: { provider: 'phone', display_hint: '' },
    },
  ],
  selection: [
    DeviceSelection,
    {
      reason: 'device_selection_required',
      user_id: '7',
      selection_token: secret,
      expires_at: time,
      version: 0,
      devices: [device],
    },
  ],
  capabilities: [AuthCapabilities, { ...capabilitiesFor('ios'), cache_max_age: 0, phone_regions: [] }],
  identities: [AuthIdentities, { items: [identity], password_set: false, phone_change_available_at: time }],
} as const;

// An undefined `nonce` is refused although null is accepted: the service has to say that there is
// none.
test.each<[keyof typeof replies, JsonObject, string]>([
  ['attempt', { nonce: undefined }, '认证尝试格式错误'],
  ['attempt', { nonce: 'A'.repeat(64) }, '认证尝试格式错误'],
  ['attempt', { attempt_secret: 's'.repeat(129) }, '认证尝试格式错误'],
  ['verdict', { login_ticket: 's'.repeat(42) }, '登录核验格式错误'],
  ['verdict', { identity: { provider: 'phone_sms', display_hint: '' } }, '登录核验格式错误'],
  ['selection', { user_id: '07' }, '设备选择响应格式错误'],
  ['selection', { version: -1 }, '设备列表版本错误'],
  ['selection', { devices: [device, device] }, '设备列表存在重复记录'],
  ['capabilities', { cache_max_age: 301 }, '登录能力格式错误'],
  ['capabilities', { phone_regions: ['CN', 'HK'] }, '登录能力格式错误'],
  ['capabilities', { providers: [wechat, wechat] }, '重复登录方式'],
  ['capabilities', { providers: [{ ...wechat, provider: 'email' }] }, '未知认证方式'],
  ['identities', { total: 1 }, '绑定身份列表格式错误'],
  ['identities', { items: [identity, { ...identity, id: '8' }] }, '重复绑定身份'],
  ['identities', { phone_change_available_at: '2027-01-01T00:00:00' }, '换绑时间格式错误'],
])('a reply of the kind "%s" is refused as a whole for %j', (kind, change, message) => {
  const [reader, reply] = replies[kind];
  // The unchanged reply is read first; otherwise a reply that was bad from the start would make
  // the refusal below pass for the wrong reason.
  expect(() => reader.fromJson(reply)).not.toThrow();
  expect(() => reader.fromJson({ ...reply, ...change })).toThrow(message);
});
