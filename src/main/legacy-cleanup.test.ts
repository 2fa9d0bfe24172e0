import { expect, test } from 'vitest';
import { fakeRun } from '../../test/stand-ins/fake-run';
import { legacyInstall, legacyRunValues } from './legacy-cleanup';
import type { FileSystem } from './service-control/definitions';

interface Machine {
  platform: string;
  files: string[];
  runningProgram?: string;
  /** Can be neither moved to the Trash nor deleted. */
  stuck?: string[];
  answer?: Parameters<typeof fakeRun>[0];
}

function fixture({ platform, files, runningProgram = '/other', stuck = [], answer }: Machine) {
  const present = new Set(files);
  const system = fakeRun(answer);
  const fs = {
    existsSync: (path: string) => present.has(path),
    promises: { rm: (path: string) => trashItem(path) },
  } as unknown as FileSystem;
  const trashItem = async (path: string) => {
    if (stuck.includes(path)) throw new Error('in use');
    present.delete(path);
  };
  const env = { ProgramFiles: 'C:\\Program Files', APPDATA: 'C:\\Users\\ann\\AppData\\Roaming' };
  const home = '/Users/ann';
  const install = legacyInstall({ platform, fs, exec: system.exec, trashItem, home, env, uid: 501, runningProgram });
  return { install, present, ...system };
}

const LIBRARY = '/Users/ann/Library';
const BUNDLE = '/Applications/Zizeraz Adov.app';
const OWN_BUNDLE = '/Users/ann/Applications/Zizeraz Adov.app';
const AGENT = `${LIBRARY}/LaunchAgents/app.dormelo.home.relay.plist`;
const MAC_DATA = [`${LIBRARY}/Application Support/Zizeraz Adov`, `${LIBRARY}/Logs/Zizeraz Adov`];

test('macOS: both apps, the agent, the data and the keys go; what stays is reported', async () => {
  const { install, present, commands } = fixture({
    platform: 'darwin',
    files: [BUNDLE, OWN_BUNDLE, AGENT, ...MAC_DATA],
    stuck: [OWN_BUNDLE, AGENT],
    answer: () => 1, // no outcome matters
  });
  expect(await install.find()).toEqual({ found: true, apps: [BUNDLE, OWN_BUNDLE], agent: true });
  expect(await install.remove()).toEqual({ failed: [AGENT, OWN_BUNDLE] });
  expect([...present]).toEqual([OWN_BUNDLE, AGENT]);
  expect(commands()).toEqual([
    ['/usr/bin/pkill', '-TERM', '-f', `${BUNDLE}/Contents/MacOS/Zizeraz Adov`],
    ['/usr/bin/pkill', '-TERM', '-f', `${OWN_BUNDLE}/Contents/MacOS/Zizeraz Adov`],
    ['/bin/launchctl', 'bootout', 'gui/501/app.dormelo.home.relay'],
    ['/usr/bin/security', 'delete-generic-password', '-s', 'app.dormelo.home.relay'],
    ['/usr/bin/security', 'delete-generic-password', '-s', 'Zizeraz Adov Safe Storage'],
  ]);
});

test('macOS: data alone is no install, and the running app does not remove itself', async () => {
  expect(await fixture({ platform: 'darwin', files: MAC_DATA }).install.find()).toMatchObject({ found: false });

  const runningProgram = '/applications/Zizeraz Adov.app/Contents/MacOS/Radadaz Ozoraro';
  const { install, present, commands } = fixture({ platform: 'darwin', files: [BUNDLE, AGENT], runningProgram });
  expect(await install.find()).toEqual({ found: true, apps: [], agent: true });
  expect(await install.remove()).toEqual({ failed: [] });
  expect([...present]).toEqual([BUNDLE]);
  expect(commands().flat()).not.toContain('/usr/bin/pkill');
});

const DIR = 'C:\\Program Files\\Zizeraz Adov';
const EXE = `${DIR}\\Zizeraz Adov.exe`;
const STATE = 'C:\\ProgramData\\Zizeraz Adov';
const ROAMING = 'C:\\Users\\ann\\AppData\\Roaming\\Zizeraz Adov';
const RUN_VALUES = [
  'HKEY_CURRENT_USER\\Software\\Microsoft\\Windows\\CurrentVersion\\Run',
  `    Zizeraz Adov    REG_SZ    "${EXE}" --hidden`,
  `    Old two    REG_EXPAND_SZ    ${EXE.toUpperCase()}`,
  '    Other    REG_SZ    C:\\Program Files\\Other\\Other.exe',
  `Unindented    REG_SZ    ${EXE}`,
  '',
].join('\r\n');

test('the start-at-login values of the old app are told from others', () => {
  expect(legacyRunValues(RUN_VALUES, DIR)).toEqual(['Zizeraz Adov', 'Old two']);
});

test('Windows: ends the old app, its start at login and its data, then uninstalls it as administrator', async () => {
  const { install, present, calls, commands } = fixture({
    platform: 'win32',
    files: [EXE, ROAMING],
    answer: ({ command, elevated }) => {
      if (elevated) present.delete(EXE);
      return command[1] === 'query' && command[0] === 'reg.exe' ? { stdout: RUN_VALUES } : 0;
    },
  });
  expect(await install.find()).toEqual({ found: true, apps: [DIR], service: true });
  expect(await install.remove()).toEqual({ failed: [] });
  expect([...present]).toEqual([]);
  const key = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Run';
  expect(commands().slice(0, -1)).toEqual([
    ['sc.exe', 'query', 'DormeloHome'],
    ['taskkill.exe', '/F', '/T', '/IM', 'Zizeraz Adov.exe'],
    ['reg.exe', 'query', key],
    ['reg.exe', 'delete', key, '/v', 'Zizeraz Adov', '/f'],
    ['reg.exe', 'delete', key, '/v', 'Old two', '/f'],
  ]);
  expect(calls.at(-1)).toMatchObject({
    timeoutMs: 600_000,
    elevated: expect.stringContaining("'Zizeraz Adov\\Uninstall Zizeraz Adov.exe'"),
  });
});

test.each([
  { title: 'the prompt is refused', code: 1, files: [EXE], failed: [DIR] },
  { title: 'the old uninstaller leaves the app', code: 0, files: [EXE], failed: [DIR] },
  { title: "the old service's folder is somebody else's", code: 0, files: [STATE], failed: [STATE] },
])('Windows: when $title, the folder is left to the user', async ({ code, files, failed }) => {
  const { install } = fixture({ platform: 'win32', files, answer: ({ elevated }) => (elevated ? code : 0) });
  expect(await install.remove()).toEqual({ failed });
});

test('Windows: the running app does not remove itself, only the old service and the data', async () => {
  const { install, present, calls } = fixture({
    platform: 'win32',
    files: [EXE, ROAMING],
    runningProgram: 'c:\\program files\\zizeraz adov\\Radadaz Ozoraro.exe',
  });
  expect(await install.find()).toEqual({ found: true, apps: [], service: true });
  expect(await install.remove()).toEqual({ failed: [] });
  expect([...present]).toEqual([EXE]);
  expect(calls.slice(1)).toMatchObject([{ elevated: expect.not.stringContaining('Uninstall') }]);
});

test('a program that cannot start fails the search', async () => {
  const answer = () => {
    throw new Error('spawn sc.exe ENOENT');
  };
  await expect(fixture({ platform: 'win32', files: [], answer }).install.find()).rejects.toThrow('ENOENT');
});

test('other systems have no old install', async () => {
  const { install } = fixture({ platform: 'linux', files: [BUNDLE, AGENT] });
  expect(await install.find()).toEqual({ found: false, apps: [] });
  expect(await install.remove()).toEqual({ failed: [] });
});
