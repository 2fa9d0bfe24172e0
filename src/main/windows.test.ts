/*
 * Tests the limits put on pages and windows without starting Electron. Fakes keep the handlers
 * that the code registers, and the tests call them as the shell would. Permissions go through the
 * request handler and the check handler alike, while a fake window receives navigations, requests
 * for new windows and a page load that fails.
 */
import { EventEmitter } from 'node:events';
import { expect, test } from 'vitest';
import { guardPermissions, windowFactories } from './windows';

type Answer = (permission: string, url: string) => boolean;

// The last row has a host that merely begins like the app's own, so comparing the start of the
// address would not pass.
test.each([
  ['media', 'dormelo-desktop://app/monitor', true],
  ['notifications', 'dormelo-desktop://app/', true],
  ['fullscreen', 'dormelo-desktop://app/', true],
  ['automatic-fullscreen', 'dormelo-desktop://app/', true],
  ['fullscreen', 'https://example.org/', false],
  ['geolocation', 'dormelo-desktop://app/', false],
  ['media', 'https://example.org/', false],
  ['notifications', 'https://example.org/', false],
  ['media', 'dormelo-desktop://app.example.org/', false],
])('%s for %s is granted, on request and when checked: %s', (permission, url, granted) => {
  const answers: { request?: Answer; check?: Answer } = {};
  guardPermissions({
    setPermissionRequestHandler(handler) {
      answers.request = (name, requestingUrl) => {
        // Read right after the handler returns, so a handler that answers later would count as a
        // refusal.
        let granted = false;
        const answer = (value: boolean) => {
          granted = value;
        };
        handler?.({} as never, name as never, answer, { requestingUrl, isMainFrame: true });
        return granted;
      };
    },
    setPermissionCheckHandler(handler) {
      // Without a handler the check counts as granted, which makes the rows that expect a refusal
      // fail.
      answers.check = (name, origin) => handler?.(null, name as never, origin, {} as never) ?? true;
    },
  });
  expect([answers.request?.(permission, url), answers.check?.(permission, url)]).toEqual([granted, granted]);
});

function createWindow() {
  const opened: string[] = [];
  const warnings: unknown[][] = [];
  // Allows windows until the code sets its own handler; if it set none, the expected "deny" would
  // not come.
  let openWindow = (_details: { url: string }) => ({ action: 'allow' });
  const webContents = Object.assign(new EventEmitter(), {
    setWindowOpenHandler(handler: typeof openWindow) {
      openWindow = handler;
    },
  });
  class FakeBrowserWindow {
    webContents = webContents;
    getSize = () => [1440, 900];
    getContentSize = () => [1440, 900];
    setMinimumSize() {}
    /**
     * Rejects for every address, so each window made here also leaves a warning.
     */
    loadURL = (url: string) => Promise.reject(new Error(`ERR_FAILED ${url}`));
  }
  windowFactories({
    BrowserWindow: FakeBrowserWindow as never,
    screen: { getPrimaryDisplay: () => undefined as never },
    preload: 'preload.cjs',
    openExternal: async (url) => void opened.push(url),
    log: { warn: (...line) => void warnings.push(line) },
  }).createMainWindow();
  return { webContents, openWindow: (url: string) => openWindow({ url }), opened, warnings };
}

test('the window stays on the pages of the app, and only https links open outside', () => {
  const { webContents, openWindow, opened } = createWindow();
  const urls = ['dormelo-desktop://app/monitor', 'https://example.org/', 'file:///etc/passwd'];
  const prevented = urls.filter((url) => {
    let stopped = false;
    const preventDefault = () => {
      stopped = true;
    };
    // An emitter calls its listeners before emit returns, so the flag is settled on the next line.
    webContents.emit('will-navigate', { preventDefault }, url);
    return stopped;
  });
  expect(prevented).toEqual(urls.slice(1));

  // The scheme in capitals must open as well. The app's own address is denied too, since it may
  // not open a second window.
  const links = ['HTTPS://example.org/', 'http://example.org/', 'javascript:alert(1)', 'dormelo-desktop://app/'];
  for (const link of links) expect(openWindow(link)).toEqual({ action: 'deny' });
  expect(opened).toEqual(['HTTPS://example.org/']);
});

test('a page that does not load leaves a line in the log', async () => {
  const { warnings } = createWindow();
  // Polls because the rejection is handled after createWindow has returned.
  await expect
    .poll(() => warnings)
    .toEqual([['the window did not load', { error: 'ERR_FAILED dormelo-desktop://app/' }]]);
});
