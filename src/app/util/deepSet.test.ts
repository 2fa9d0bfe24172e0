import { expect, test } from 'vitest';
import { reactive } from 'vue';
import { DeepSet } from './deepSet';

test('a copy of a record is the same record', () => {
  const first = { id: 1, name: 'A', tags: ['x'] };
  const set = new DeepSet<unknown>([first, { tags: ['x'], name: 'A', id: 1 }]);
  expect([...set]).toEqual([first]);
  expect(set.add({ ...first, room: 'hall' }).size).toBe(2);
  expect(set.has({ ...first, tags: ['x', 'y'] })).toBe(false);
  expect(set.delete(structuredClone(first))).toBe(true);
  expect(set.delete(first)).toBe(false);
  expect(new DeepSet<unknown>(['1']).has(1)).toBe(false);
});

test('works in reactive state', () => {
  const state = reactive({ cameras: new DeepSet<{ id: string }>() });
  state.cameras.add({ id: 'a' });
  expect(state.cameras.has({ id: 'a' })).toBe(true);
});
