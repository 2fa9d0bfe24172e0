/*
 * Plays out the race in follow between the first answer and whatever happens before it arrives.
 */
import { expect, test } from 'vitest';
import { follow } from './follow';

test.each<[string, (tell: (value: number) => void, stop: () => void) => void, number[]]>([
  ['nothing', () => {}, [1, 3]],
  ['a newer report', (tell) => tell(2), [2, 3]],
  ['the end', (_tell, stop) => stop(), []],
])('the first answer after %s', async (_title, happen, taken) => {
  const listeners = new Set<(value: number) => void>();
  const tell = (value: number) => {
    for (const listener of listeners) listener(value);
  };
  const values: number[] = [];
  const source = {
    get: async () => 1,
    watch(listener: (value: number) => void) {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
  const stop = follow(source, (value) => values.push(value));
  happen(tell, stop);
  // The handler of get is queued already and runs during this wait. Without the wait, 3 would
  // arrive first and the first answer, 1, would be dropped.
  await Promise.resolve().then(() => {});
  tell(3);
  expect(values).toEqual(taken);
});
