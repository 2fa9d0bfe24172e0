// A small tray app that knows nothing but 'electron'.
import { existsSync, readFileSync } from 'node:fs';
import { extname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import {
  app,
  BrowserWindow,
  dialog,
  ipcMain,
  Menu,
  Notification,
  nativeImage,
  net,
  powerMonitor,
  powerSaveBlocker,
  protocol,
  safeStorage,
  screen,
  session,
  shell,
  Tray,
} from 'electron';

const ORIGIN = 'dormelo-desktop://app/';
const PAGES = join(import.meta.dirname, 'pages');
const TYPES = { '.html': 'text/html; charset=utf-8', '.js': 'text/javascript', '.css': 'text/css' };
const HEADERS = {
  'Content-Security-Policy': "default-src 'self'; frame-src http://127.0.0.1:*",
  'X-Content-Type-Options': 'nosniff',
};

let tray;
let main;
let popover;
let route;
let quitting = false;

protocol.registerSchemesAsPrivileged([{ scheme: 'dormelo-desktop', privileges: { standard: true, secure: true } }]);
if (app.requestSingleInstanceLock()) void app.whenReady().then(start);
else app.quit();

function start() {
  protocol.handle('dormelo-desktop', async (request) => {
    const wanted = join(PAGES, new URL(request.url).pathname);
    const file = extname(wanted) && existsSync(wanted) ? wanted : join(PAGES, 'index.html');
    const { body } = await net.fetch(pathToFileURL(file).href);
    return new Response(body, { headers: { ...HEADERS, 'Content-Type': TYPES[extname(file)] } });
  });
  session.defaultSession.setPermissionRequestHandler((_page, permission, answer, { requestingUrl }) =>
    answer(['media', 'fullscreen'].includes(permission) && requestingUrl.startsWith(ORIGIN)),
  );
  session.defaultSession.setPermissionCheckHandler((_page, permission) => permission !== 'notifications');

  handle('app:version', () => app.getVersion());
  handle('echo', (value) => value);
  handle('fail', () => Promise.reject(new Error('That did not work')));
  handle('store', (text) => {
    const bytes = safeStorage.encryptString(text);
    return { hidden: !bytes.includes(text), text: safeStorage.decryptString(bytes) };
  });
  handle('popover:fit', (height) => placePopover(height));
  ipcMain.handle('sender', ({ senderFrame }) => senderFrame.url);
  ipcMain.on('app:windowReady', () => sendRoute());

  tray = new Tray(
    nativeImage.createFromBuffer(readFileSync(join(import.meta.dirname, 'icon.png')), { scaleFactor: 2 }),
  );
  tray.setToolTip('Small tray app\nRelay service not running');
  tray.on('click', togglePopover);
  tray.on('right-click', () => tray.popUpContextMenu(createMenu()));
  Menu.setApplicationMenu(createApplicationMenu());

  followComputer();
  for (const event of ['before-quit', 'will-quit', 'quit']) app.on(event, () => console.info(event));
  app.on('window-all-closed', () => {}); // the app stays in the tray
  app.on('second-instance', (_event, argv) => showMain(argv.includes('--camera-sharing') && '/camera-sharing/'));
  app.on('before-quit', (event) => {
    if (quitting) return;
    event.preventDefault();
    main?.close();
  });
  for (const signal of ['SIGTERM', 'SIGINT']) process.on(signal, quit);
  if (!process.argv.includes('--hidden')) showMain();
}

function quit() {
  quitting = true;
  app.quit();
}

const log = (text) => main?.webContents.send('log', text);

function followComputer() {
  for (const event of ['suspend', 'resume', 'lock-screen', 'unlock-screen', 'on-ac', 'on-battery']) {
    powerMonitor.on(event, () => log(`${event}, idle for ${Math.min(powerMonitor.getSystemIdleTime(), 300)} s`));
  }
  for (const event of ['display-added', 'display-removed', 'display-metrics-changed']) {
    screen.on(event, (_event, { id }) => log(`${event}, ${id} of ${screen.getAllDisplays().length}`));
  }
  powerMonitor.on('shutdown', () => {
    quitting = true;
  });
}

/** Answers only the app's own pages. */
function handle(channel, handler) {
  ipcMain.handle(channel, ({ senderFrame }, ...values) => {
    if (!senderFrame?.url.startsWith(ORIGIN)) throw new Error('Not allowed');
    return handler(...values);
  });
}

function createWindow(path, options) {
  const preload = join(import.meta.dirname, 'preload.cjs');
  const webPreferences = {
    preload,
    sandbox: true,
    nodeIntegrationInSubFrames: path === '',
    backgroundThrottling: false,
  };
  const window = new BrowserWindow({ ...options, show: false, webPreferences });
  window.webContents.on('will-navigate', (event, url) => {
    if (!url.startsWith(ORIGIN)) event.preventDefault();
  });
  window.webContents.setWindowOpenHandler(({ url }) => {
    if (url.startsWith('https://')) void shell.openExternal(url);
    else log(`dropped ${url}`);
    return { action: 'deny' };
  });
  window.loadURL(ORIGIN + path).catch((error) => console.error(error.message));
  return window;
}

function showMain(wantedRoute) {
  route = wantedRoute;
  if (main) sendRoute();
  else {
    main = createWindow('', { width: 1000, height: 700 });
    main.on('closed', () => {
      main = undefined;
    });
    main.on('session-end', () => {
      quitting = true;
    });
    for (const event of ['minimize', 'restore', 'enter-full-screen', 'leave-full-screen']) {
      main.on(event, () => log(event));
    }
  }
  main.show();
}

/** A new window gets its route once its page listens. */
function sendRoute() {
  if (route) main?.webContents.send('app:navigate', { route });
}

function togglePopover() {
  if (popover?.isVisible()) return popover.hide();
  if (!popover) {
    popover = createWindow('popover.html', { width: 340, height: 300, frame: false, alwaysOnTop: true });
    popover.on('blur', () => popover.hide());
  }
  placePopover(popover.getContentSize()[1]);
  popover.show();
}

function placePopover(height) {
  const icon = tray.getBounds();
  const { workArea } = screen.getDisplayNearestPoint(icon);
  popover.setContentSize(340, height);
  popover.setPosition(Math.min(icon.x, workArea.x + workArea.width - 350), icon.y + icon.height + 6);
}

function createMenu() {
  return Menu.buildFromTemplate([
    { label: 'Relay service not running', enabled: false },
    { type: 'separator' },
    { label: 'Camera sharing settings…', click: () => showMain('/camera-sharing/') },
    { label: 'Remove the old version…', click: askRemoval },
    { label: 'Keep awake', type: 'checkbox', checked: false, click: ({ checked }) => checked && keepAwake() },
    { label: 'More', submenu: [{ label: 'Notify', click: notify }] },
    { label: 'Ask the page', click: askPage },
    { label: 'End the page', click: endPage },
    { label: 'Quit', click: quit },
  ]);
}

function createApplicationMenu() {
  return Menu.buildFromTemplate([
    {
      label: app.getName(),
      submenu: [
        { role: 'about' },
        { label: 'Close window', visible: false, accelerator: 'Command+Q', click: () => main?.close() },
        { label: 'Settings', accelerator: 'Command+,', click: () => showMain('/settings/') },
      ],
    },
    { role: 'editMenu' },
    { role: 'windowMenu' },
  ]);
}

const keepAwake = () => powerSaveBlocker.start('prevent-app-suspension');

function notify() {
  const notification = new Notification({ title: 'Baby is awake', body: 'Nursery' });
  notification.on('click', () => showMain('/monitor/'));
  notification.show();
}

/** Answers with what the page says, also if that comes late or is an error. */
async function askPage() {
  const ask = (code) => main.webContents.executeJavaScript(code).catch((error) => error.message.split('\n')[0]);
  const answers = [await ask('Promise.resolve({ title: document.title })'), await ask("throw new Error('No')")];
  tray.setToolTip(`Answer: ${JSON.stringify(answers)}`);
}

function endPage() {
  main.webContents.once('render-process-gone', () => main.webContents.reload());
  main.webContents.forcefullyCrashRenderer();
}

async function askRemoval() {
  const buttons = ['Remove it', 'Not now'];
  const { response } = await dialog.showMessageBox({ type: 'question', message: 'Remove the old version?', buttons });
  tray.setToolTip(`Answer: ${buttons[response]}`);
}
