import { afterEach, beforeEach, expect, test } from 'vitest';
import { FakeWindow, playDesktop } from '../../test/stand-ins/fake-shell';
import type { Channel } from '../shared/bridge';
import { IpcError } from '../shared/ipc-client';
import { MICROSOFT_STORE_APP_URL, MICROSOFT_STORE_WEB_URL, WINDOW_RELAY_METHODS } from './channel-handlers';
import { CHANNELS, MAIN_WINDOW_ONLY, POPOVER_ONLY } from './channels';

let desktop: ReturnType<typeof playDesktop>;
let window: FakeWindow;
let popover: FakeWindow;

function start(options: Parameters<typeof playDesktop>[0] = {}): void {
  desktop?.clean();
  desktop = playDesktop(options);
  desktop.controller.start();
  desktop.tray.emit('click');
  [window, popover] = [desktop.windows[0] as FakeWindow, desktop.popovers[0] as FakeWindow];
}
beforeEach(() => start());
afterEach(() => desktop.clean());

test('outsiders are refused on every channel', async () => {
  const senders = ['https://app/', 'dormelo-desktop://other/', 'about:blank', 'no address', undefined];
  for (const channel of CHANNELS) {
    for (const url of senders) expect(await desktop.askFrom(url, window, channel)).toBe('Not allowed');
  }
});

test('some channels belong to one of the two pages', async () => {
  const old = new FakeWindow();
  for (const channel of MAIN_WINDOW_ONLY) {
    expect(await desktop.ask(popover, channel), channel).toBe('Not allowed');
    expect(await desktop.ask(old, channel), channel).toBe('Not allowed');
  }
  for (const channel of POPOVER_ONLY) expect(await desktop.ask(window, channel, 200), channel).toBe('Not allowed');
  expect(MAIN_WINDOW_ONLY).toHaveLength(9);
  window.close();
  expect(await desktop.ask(window, 'display:release')).toBe('Not allowed');
});

test('pages reach the relay service by its listed methods alone', async () => {
  const { relay } = desktop;
  for (const method of ['signIn', 'restartForUpdate', 'constructor', undefined]) {
    expect(await desktop.ask(window, 'relay:call', method, {})).toBe('failed');
  }
  for (const params of [['c1'], 'c1', 5]) {
    expect(await desktop.ask(window, 'relay:call', 'refresh', params)).toBe('Invalid request');
  }
  expect(relay.calls).toEqual([]);
  relay.answers.pause = 'paused';
  expect(await desktop.ask(window, 'relay:call', 'pause')).toBe('paused');
  expect(relay.calls).toEqual([['pause', {}]]);
  expect(WINDOW_RELAY_METHODS).toHaveLength(19);
});

test.each([
  [new IpcError('connect-failed', '/secret/path'), 'The relay service is not running'],
  [new IpcError('new-code', '/secret/path'), 'new-code'],
  [Object.assign(new Error('/secret/path'), { publicMessage: 'Ask again later' }), 'Ask again later'],
  [new Error('/secret/path'), 'failed'],
])('%s reaches a page as "%s"', async (error, text) => {
  desktop.relay.answers.refresh = error;
  expect(await desktop.ask(popover, 'relay:call', 'refresh')).toBe(text);
});

test('the secure store keeps texts, and a missing one is no error', async () => {
  await desktop.ask(window, 'secure:set', 'pin', '5');
  for (const value of [5, undefined, { toString: 'x' }, 'x'.repeat(65_537)]) {
    expect(await desktop.ask(window, 'secure:set', 'pin', value)).toBe('Invalid request');
  }
  expect(await desktop.ask(window, 'secure:get', 'pin')).toEqual({ value: '5' });
  expect(await desktop.ask(window, 'secure:get', 'other')).toEqual({ value: null, missing: true });
});

test.each<[Channel, unknown, string[] | string]>([
  ['app:openExternal', 'HTTPS://Example.org/a b', ['https://example.org/a%20b']],
  ['app:openExternal', 'http://example.org', 'failed'],
  ['app:openExternal', 'file:///etc/passwd', 'failed'],
  ['app:openExternal', undefined, 'failed'],
  ['app:openUpdate', 'https://example.org/update', ['https://example.org/update']],
  ['app:openUpdate', 'smb://example.org', 'failed'],
])('%s of %s opens %s', async (channel, url, expected) => {
  const answer = await desktop.ask(window, channel, url);
  expect(answer ?? desktop.opened).toEqual(expected);
});

test('the Store package updates through the Store', async () => {
  start({ microsoftStore: true });
  await desktop.ask(window, 'app:openUpdate', 'https://example.org');
  desktop.unopenable = 'ms-windows-store:';
  await desktop.ask(window, 'app:openUpdate', 'https://example.org');
  expect(desktop.opened).toEqual([MICROSOFT_STORE_APP_URL, MICROSOFT_STORE_WEB_URL]);
});

test.each([
  [{ logFile: 'there.log' }, true, ['there.log']],
  [{}, true, ['logs']],
  [{ logDir: 'missing' }, 'failed', []],
])('with %o the logs are shown: %s', async (options, answer, opened) => {
  start(options);
  expect(await desktop.ask(popover, 'app:showLogs')).toBe(answer);
  expect(desktop.opened).toEqual(opened);
});

test.each([
  ['/camera-sharing/', [['app:navigate', { route: '/camera-sharing/' }]]],
  ['https://example.org', []],
  [{ path: '/' }, []],
])('the popover leads to the window at %o', async (route, messages) => {
  desktop.controller.onWindowReady();
  window.webContents.take();
  await desktop.ask(popover, 'app:openMain', route);
  expect(popover.visible).toBe(false);
  expect(window.webContents.take()).toEqual(messages);
});

test('without a display control nothing changes', async () => {
  expect(await desktop.ask(window, 'display:sleep')).toEqual({ off: false });
  expect(await desktop.ask(window, 'display:wake')).toEqual({ on: false });
  expect(await desktop.ask(window, 'display:release')).toBe(true);
});
