import { expect, test } from 'vitest';
import { ValueNotifier } from './change_notifier.ts';

test('a listener that was removed while others are told hears nothing', () => {
  const value = new ValueNotifier(0);
  const heard: string[] = [];
  const second = () => heard.push('second');
  value.addListener(() => {
    heard.push('first');
    value.removeListener(second);
  });
  value.addListener(second);
  value.value = 1;
  value.value = 1;
  expect(heard).toEqual(['first']);
});
