// Makes a fresh checkout ready: the dependencies, with --browser a Chromium, with --turn a TURN server for the tests,
// and with --night what the long trials listen and cut the network with. Uses nothing but Node itself, since it runs
// before anything is installed.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { accessSync, constants, existsSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { pathToFileURL } from 'node:url';

const STAMP = 'node_modules/.installed';

function fail(text) {
  console.error(`\n${text}\n`);
  process.exit(1);
}

function installDependencies() {
  const [major, minor] = process.versions.node.split('.').map(Number);
  if (major < 20 || (major === 20 && minor < 19)) fail(`Node 20.19 or newer is needed; this is ${process.version}.`);
  const wanted = createHash('sha256')
    .update(readFileSync('package-lock.json'))
    .update(`${process.platform} ${process.arch} ${major}`)
    .digest('hex');
  if (existsSync(STAMP) && readFileSync(STAMP, 'utf8') === wanted) return;
  console.info('Installing the dependencies ...');
  const options = { stdio: 'inherit', shell: process.platform === 'win32' };
  const { status } = spawnSync('npm', ['ci', '--no-audit', '--no-fund', '--loglevel=error'], options);
  if (status !== 0) fail('npm ci failed; see the messages above.');
  writeFileSync(STAMP, wanted);
}

function findProgram(names) {
  const places = (process.env.PATH ?? '').split(delimiter).flatMap((folder) => names.map((name) => join(folder, name)));
  return places.find(isExecutable);
}

function isExecutable(place) {
  try {
    accessSync(place, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

/** Installs a package of Debian's where that is possible; the caller looks whether it has worked. */
function installPackage(name) {
  if (process.platform !== 'linux' || process.getuid?.() !== 0) return;
  console.info(`Installing ${name} with apt-get ...`);
  const options = {
    stdio: ['ignore', 'ignore', 'inherit'],
    env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
  };
  spawnSync('apt-get', ['-qq', 'update'], options);
  spawnSync('apt-get', ['-qq', 'install', '-y', '--no-install-recommends', name], options);
}

/** Where Chrome and Edge are on macOS and Windows, which have them on no PATH. */
function browserPlaces() {
  const { ProgramFiles, 'ProgramFiles(x86)': olderPrograms, LOCALAPPDATA } = process.env;
  const folders = [ProgramFiles, olderPrograms, LOCALAPPDATA].filter(Boolean);
  return [
    ...['Google Chrome', 'Chromium', 'Microsoft Edge'].map(
      (name) => `/Applications/${name}.app/Contents/MacOS/${name}`,
    ),
    ...folders.map((folder) => join(folder, 'Google/Chrome/Application/chrome.exe')),
    ...folders.map((folder) => join(folder, 'Microsoft/Edge/Application/msedge.exe')),
  ];
}

export function findChromium() {
  const { CHROMIUM_PATH } = process.env;
  if (CHROMIUM_PATH && isExecutable(CHROMIUM_PATH)) return CHROMIUM_PATH;
  const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'];
  return findProgram(names) ?? browserPlaces().find(isExecutable);
}

/** Pages and processes that Chromium keeps ready for its own address bar and for going back. Each browser pays for them. */
export const COSTLY_FEATURES = [
  'AimEnabled',
  'WebUIOmniboxAimPopup',
  'WebUIOmniboxFullPopup',
  'WebUIOmniboxPopup',
  'PreloadTopChromeWebUI',
  'SpareRendererForSitePerProcess',
  'BackForwardCache',
];

export function installChromium() {
  if (!findChromium()) installPackage('chromium');
  if (!findChromium())
    fail('Chromium or Chrome is needed here. Install one, or set CHROMIUM_PATH to its program file.');
}

/** The relay server that a test sends a stream through. Without it, that test is skipped. */
export const findTurnServer = () => findProgram(['turnserver']);

/** The packages of the programs that `npm run night` needs. */
const NIGHT_PROGRAMS = { pulseaudio: 'pulseaudio', pactl: 'pulseaudio-utils', iptables: 'iptables' };

if (process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href) {
  installDependencies();
  if (process.argv.includes('--browser')) installChromium();
  if (process.argv.includes('--turn') && !findTurnServer()) installPackage('coturn');
  if (process.argv.includes('--night')) {
    for (const [program, name] of Object.entries(NIGHT_PROGRAMS)) if (!findProgram([program])) installPackage(name);
  }
}
