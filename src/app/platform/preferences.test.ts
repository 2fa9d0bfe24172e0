import { expect, test } from 'vitest';
import { createPreferences } from './preferences';

/** Shows its entries as own names, as a page's storage does. */
function createStorage(entries: Record<string, string>): Storage {
  const methods = {
    getItem: (name: string) => entries[name] ?? null,
    setItem: (name: string, value: string) => Object.assign(entries, { [name]: value }),
    removeItem: (name: string) => Reflect.deleteProperty(entries, name),
  };
  return new Proxy(entries, { get: (_, name) => methods[name as keyof typeof methods] }) as unknown as Storage;
}

test('touches only its own entries', async () => {
  const entries: Record<string, string> = { other: 'stays' };
  const preferences = createPreferences(() => createStorage(entries));
  await preferences.set({ key: 'app_language', value: 'de' });
  await preferences.set({ key: 'seen', value: '' });
  expect(entries).toEqual({ other: 'stays', 'CapacitorStorage.app_language': 'de', 'CapacitorStorage.seen': '' });
  expect(await preferences.keys()).toEqual({ keys: ['app_language', 'seen'] });
  await preferences.remove({ key: 'seen' });
  expect(await preferences.get({ key: 'app_language' })).toEqual({ value: 'de' });
  expect([await preferences.get({ key: 'seen' }), await preferences.get({ key: 'other' })]).toEqual([
    { value: null },
    { value: null },
  ]);
  await preferences.clear();
  expect(entries).toEqual({ other: 'stays' });
});
