/*
 * Turns the service's device replies into typed values, throwing a `FormatError` at the first part
 * that doesn't fit. `DeviceList.fromJson` puts a whole reply together from the readers below it,
 * and two of these are exported for use on their own. A value that isn't an object is read as an
 * empty one, so it fails the field checks instead of needing a case of its own. Unlike missing
 * fields, unknown ones are ignored.
 */
import { FormatError } from '../../common/errors.ts';
import type { JsonObject } from '../../common/json_values.ts';
import { asObject } from '../../common/json_values.ts';
import { hasDoubles, isIntegerIn, isOneOf, isUuid, timeOf } from './reply_fields.ts';

/** A device on which the account is signed in. */
export interface LoginDevice {
  readonly id: string;
  readonly name: string;
  readonly platform: 'ios' | 'android' | 'unknown';
  readonly lastSeenAt: Date;
  readonly current: boolean;
  /** It is using online translation. */
  readonly online: boolean;
}

/** A session from before the service told devices apart. */
export interface LegacyLoginSession {
  readonly sessionId: string;
  readonly platform: string;
  readonly lastSeenAt: Date;
  readonly current: boolean;
}

export interface DeviceGuardPolicy {
  readonly mode: 'off' | 'enforce';
  readonly maxDevices: number;
  readonly maxOnlineDevices: number;
}

export interface DeviceList {
  readonly devices: readonly LoginDevice[];
  readonly legacySessions: readonly LegacyLoginSession[];
  readonly version: number;
  readonly policy: DeviceGuardPolicy;
}

export const DeviceList = {
  fromJson(json: JsonObject): DeviceList {
    // A reply without older sessions may leave the field out or send null; both give an empty
    // list.
    const legacy = json['legacy_sessions'] ?? [];
    if (!Array.isArray(legacy)) throw new FormatError('旧登录记录格式错误');
    return {
      version: readDeviceVersion(json['version']),
      devices: readDevices(json['devices']),
      legacySessions: legacy.map(readLegacySession),
      policy: readPolicy(json['policy']),
    };
  },
};

export function readDeviceVersion(value: unknown): number {
  if (!isIntegerIn(value, 0)) throw new FormatError('设备列表版本错误');
  return value;
}

export function readDevices(value: unknown): readonly LoginDevice[] {
  if (!Array.isArray(value)) throw new FormatError('设备列表格式错误');
  const devices = value.map(readDevice);
  // Ids must be unique, because `deviceLabel` tells a device from the others by its id: a double
  // would be passed over as the device itself.
  if (hasDoubles(devices.map(({ id }) => id))) throw new FormatError('设备列表存在重复记录');
  return devices;
}

function readDevice(value: unknown): LoginDevice {
  const { id, name, platform, last_seen_at: seen, current, online } = asObject(value) ?? {};
  const lastSeenAt = timeOf(seen);
  // Spreading the name counts code points, so an emoji such as 😀 is one of the 80, where `length`
  // would make it two. An empty name passes, and `nameOf` then shows the platform in its stead.
  const named = typeof name === 'string' && [...name].length <= 80 && isOneOf(platform, ['ios', 'android', 'unknown']);
  if (!isUuid(id) || !named || !lastSeenAt || typeof current !== 'boolean' || typeof online !== 'boolean') {
    throw new FormatError('登录设备格式错误');
  }
  return { id, name, platform, lastSeenAt, current, online };
}

function readLegacySession(value: unknown): LegacyLoginSession {
  const { session_id: sessionId, platform, last_seen_at: seen, current } = asObject(value) ?? {};
  const lastSeenAt = timeOf(seen);
  if (!isUuid(sessionId) || typeof platform !== 'string' || !lastSeenAt || typeof current !== 'boolean') {
    throw new FormatError('旧登录记录格式错误');
  }
  return { sessionId, platform, lastSeenAt, current };
}

function readPolicy(value: unknown): DeviceGuardPolicy {
  const { mode, max_devices: maxDevices, max_online_devices: maxOnlineDevices } = asObject(value) ?? {};
  // The order matters: `maxDevices` is known to be an integer before it serves as the upper bound
  // for the online limit. With `maxDevices` 3, an online limit of 5 is refused.
  if (
    !isOneOf(mode, ['off', 'enforce']) ||
    !isIntegerIn(maxDevices, 1, 10) ||
    !isIntegerIn(maxOnlineDevices, 1, maxDevices)
  ) {
    throw new FormatError('设备保护规则格式错误');
  }
  return { mode, maxDevices, maxOnlineDevices };
}
