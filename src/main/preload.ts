// Runs ahead of both pages, in their sandbox: all that they ever get of the main process.
import { contextBridge, ipcRenderer } from 'electron';
import { BRIDGE, type DesktopBridge, type News, type Question } from '../shared/bridge';

const operation =
  (channel: string) =>
  async (...values: unknown[]) => {
    try {
      return await ipcRenderer.invoke(channel, ...values);
    } catch (error) {
      // Pages show the text to people, and the shell puts words of its own before it.
      throw new Error((error as Error).message.replace(`Error invoking remote method '${channel}': Error: `, ''));
    }
  };

const listener = (message: string) => (callback: (payload: unknown) => void) => {
  const handler = (_event: unknown, payload: unknown) => callback(payload);
  ipcRenderer.on(message, handler);
  return () => {
    ipcRenderer.off(message, handler);
  };
};

function functionsOf(table: object): object {
  const entries = Object.entries(table).map(([name, entry]: [string, Question | News | object]) => {
    if ('channel' in entry) return [name, operation(entry.channel)];
    return [name, 'message' in entry ? listener(entry.message) : functionsOf(entry)];
  });
  return Object.fromEntries(entries);
}

const bridge = { platform: 'desktop', ...functionsOf(BRIDGE) } as DesktopBridge;
contextBridge.exposeInMainWorld('dormeloDesktop', bridge);
