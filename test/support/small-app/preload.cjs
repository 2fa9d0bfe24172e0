const { contextBridge, ipcRenderer } = require('electron');

const listener = (channel) => (callback) => {
  const listen = (_event, payload) => callback(payload);
  ipcRenderer.on(channel, listen);
  return () => ipcRenderer.removeListener(channel, listen);
};

contextBridge.exposeInMainWorld('dormeloDesktop', {
  version: () => ipcRenderer.invoke('app:version'),
  echo: (value) => ipcRenderer.invoke('echo', value),
  fail: () => ipcRenderer.invoke('fail'),
  sender: () => ipcRenderer.invoke('sender'),
  secureStorage: { store: (text) => ipcRenderer.invoke('store', text) },
  fitPopover: (height) => ipcRenderer.invoke('popover:fit', height),
  windowReady: () => ipcRenderer.send('app:windowReady'),
  onNavigate: listener('app:navigate'),
  onLog: listener('log'),
});
