const PREFIX = 'CapacitorStorage.';

/** Small settings of the window, kept as texts in the page's local storage. */
export function createPreferences(storage: () => Storage = () => localStorage) {
  const names = (): string[] =>
    Object.keys(storage())
      .filter((name) => name.startsWith(PREFIX))
      .map((name) => name.slice(PREFIX.length));

  return {
    get: async ({ key }: { key: string }): Promise<{ value: string | null }> => ({
      value: storage().getItem(PREFIX + key),
    }),
    set: async ({ key, value }: { key: string; value: string }): Promise<void> =>
      storage().setItem(PREFIX + key, value),
    remove: async ({ key }: { key: string }): Promise<void> => storage().removeItem(PREFIX + key),
    keys: async (): Promise<{ keys: string[] }> => ({ keys: names() }),
    async clear(): Promise<void> {
      for (const name of names()) storage().removeItem(PREFIX + name);
    },
  };
}

export const preferences = createPreferences();
