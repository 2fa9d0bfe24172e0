import { getDesktopBridge } from './bridge';

function storage() {
  const bridge = getDesktopBridge();
  if (!bridge) throw new Error('Secure storage is not available');
  return bridge.secureStorage;
}

/** Named texts, encrypted by the main process. */
export const secureStoragePlugin = {
  async get({ key }: { key: string }): Promise<{ value: string }> {
    const answer = await storage().get(key);
    if (answer.missing) throw Object.assign(new Error('Item with given key does not exist'), { code: 'not-found' });
    return { value: answer.value };
  },
  async set({ key, value }: { key: string; value: string }): Promise<{ value: true }> {
    await storage().set(key, value);
    return { value: true };
  },
  async remove({ key }: { key: string }): Promise<{ value: true }> {
    await storage().remove(key);
    return { value: true };
  },
  keys: async (): Promise<{ value: string[] }> => ({ value: await storage().keys() }),
  async clear(): Promise<{ value: true }> {
    await storage().clear();
    return { value: true };
  },
};
