/*
 * Builds the texts that show a login device to the user: its name, made distinct among the
 * account's devices where needed, and when it was last used.
 */
import type { LanguageContext } from '../../common/app_language.ts';
import { formatClock, formatDate } from '../../common/format/format_date.ts';
import type { LoginDevice } from './login_devices.ts';

/** The device's name, and as much of its id's end as tells it from others that look the same. */
export function deviceLabel(context: LanguageContext, device: LoginDevice, all: readonly LoginDevice[]): string {
  const look = (of: LoginDevice) => nameOf(context, of).trim().toLowerCase();
  const namesakes = all.filter((other) => other.id !== device.id && look(other) === look(device));
  if (namesakes.length === 0) return nameOf(context, device);
  let length = 6;
  const ending = ({ id }: LoginDevice) => id.replaceAll('-', '').toUpperCase().slice(-length);
  // `ending` reads `length` anew at each call, so the label below uses the grown value. If two ids
  // both end in `A1B2C3`, 8 characters are compared next, then 10, up to 32.
  while (length < 32 && namesakes.some((other) => ending(other) === ending(device))) length += 2;
  return `${nameOf(context, device)} · ${ending(device)}`;
}

export function lastSeen({ tr }: LanguageContext, time: Date): string {
  return `${tr('最近使用：', 'Last used: ')}${formatDate(time)} ${formatClock(time)}`;
}

function nameOf({ tr }: LanguageContext, { name, platform }: LoginDevice): string {
  return name || { ios: 'iOS', android: 'Android', unknown: tr('设备', 'Device') }[platform];
}
