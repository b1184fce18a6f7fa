import { expect, test } from 'vitest';
import { LayoutScheduler, type LayoutPriority } from './layout_scheduler.ts';

/** A scheduler whose frames and clock the test drives. Every step takes one millisecond. */
function bench() {
  const log: string[] = [];
  let time = 0;
  let frame: (() => void) | undefined;
  const scheduler = new LayoutScheduler(
    (callback) => (frame = callback),
    () => time,
  );
  const submit = (name: string, steps: number, priority: LayoutPriority, failAt = Infinity) => {
    function* work() {
      for (let i = 1; i <= steps; i++) {
        time++;
        if (i === failAt) throw new Error(name);
        log.push(`${name}${i}`);
        yield;
      }
    }
    return scheduler.submit(
      {
        steps: work(),
        onDone: () => log.push(`${name} done`),
        onError: () => log.push(`${name} failed`),
        onCancel: () => log.push(`${name} cancelled`),
      },
      priority,
    );
  };
  const runFrame = () => {
    const callback = frame;
    frame = undefined;
    callback?.();
    return log.splice(0).join(' ');
  };
  return { scheduler, submit, runFrame, log };
}

test('an urgent task is done when submit returns; a long one goes on in frames', () => {
  const { scheduler, submit, runFrame, log } = bench();
  submit('a', 3, 'urgent');
  expect(log.splice(0)).toEqual(['a1', 'a2', 'a3', 'a done']);
  expect(scheduler.hasPending).toBe(false);
  submit('b', 53, 'urgent');
  expect(log.splice(0).at(-1)).toBe('b50');
  expect(runFrame()).toBe('b51 b52 b53 b done');

  // Nothing shows yet that could stutter.
  scheduler.isBlank = () => true;
  submit('c', 103, 'urgent');
  submit('n', 9, 'normal');
  log.length = 0;
  expect(runFrame()).toMatch(/^c51 .* c100$/);
  expect(runFrame()).toBe('c101 c102 c103 c done n1 n2 n3');
});

test('a frame gives 6 ms to the most pressing work, 2 ms and nothing idle while a page turns', () => {
  const { scheduler, submit, runFrame } = bench();
  submit('i', 2, 'idle');
  submit('n', 9, 'normal');
  submit('h', 1, 'high');
  expect(runFrame()).toBe('h1 h done n1 n2 n3 n4 n5');
  scheduler.isTurning = () => true;
  expect(runFrame()).toBe('n6 n7');
  expect(runFrame()).toBe('n8 n9');
  expect(runFrame()).toBe('n done');
  expect(runFrame()).toBe('');
  scheduler.isTurning = undefined;
  expect(runFrame()).toBe('i1 i2 i done');
});

test('a task that the reader waits for now overtakes the others', () => {
  const { scheduler, submit, runFrame, log } = bench();
  submit('a', 99, 'high');
  const b = submit('b', 53, 'normal');
  scheduler.hurry(b);
  expect(log.splice(0).at(-1)).toBe('b50');
  scheduler.hurry(b);
  expect(log).toEqual([]);
  submit('c', 51, 'urgent');
  log.length = 0;
  expect(runFrame()).toBe('c51 c done b51 b52 b53 b done a1 a2');
});

test('a failed task is told of its failure, then of its end, and the next one runs', () => {
  const { submit, runFrame } = bench();
  submit('a', 5, 'normal', 2);
  submit('b', 1, 'normal');
  expect(runFrame()).toBe('a1 a failed a done b1 b done');
});

test('a cancelled task hears of it when its turn comes, or at once when all are cancelled', () => {
  const { scheduler, submit, runFrame, log } = bench();
  const a = submit('a', 5, 'normal');
  a.cancel();
  submit('b', 1, 'normal');
  expect(log).toEqual([]);
  expect(runFrame()).toBe('a cancelled b1 b done');
  submit('c', 1, 'idle');
  scheduler.cancelAll();
  expect(log).toEqual(['c cancelled']);
  expect(scheduler.hasPending).toBe(false);
});
