import { existsSync, mkdirSync, mkdtempSync, readFileSync, renameSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fakeRun } from '../../../test/stand-ins/fake-run';
import { serviceControl } from './index';

const LABEL = 'app.dormelo.desktop.relay';
const OLD_LABEL = 'app.dormelo.home.relay';
let home: string;

beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'agent-'));
  vi.useFakeTimers({ toFake: ['setTimeout'] });
});
afterEach(() => {
  rmSync(home, { recursive: true });
});

const agentFile = (label: string) => join(home, 'Library', 'LaunchAgents', `${label}.plist`);

/** A launchd that takes a while to end an agent and to get over it, and loads none twice. */
function fixture({
  loaded = [] as string[],
  endsAfter = 0,
  refusals = 0,
  bootstrapCode = 0,
  resources = 'R&D "app"',
} = {}) {
  const agents = new Map(loaded.map((label) => [label, endsAfter]));
  const system = fakeRun(({ command: [program, verb, target = '', file] }) => {
    expect(program).toBe('/bin/launchctl');
    if (verb === 'bootstrap') {
      expect(target).toBe('gui/501');
      if (agents.has(LABEL)) return 37;
      if (refusals-- > 0) return 5;
      if (bootstrapCode === 0)
        agents.set(/<string>(.+)<\/string>/.exec(readFileSync(file ?? '', 'utf8'))?.[1] ?? '', 0);
      return bootstrapCode;
    }
    const label = target.replace('gui/501/', '');
    const checks = agents.get(label);
    if (checks === undefined) return 3;
    if (checks > 0) {
      agents.set(label, checks - 1);
      return checks === endsAfter ? 36 : 37;
    }
    agents.delete(label);
    return 0;
  });
  const control = serviceControl({
    resources: join(home, resources),
    platform: 'darwin',
    exec: system.exec,
    uid: 501,
    home,
  });
  return { control, agents, ...system };
}

/** Lets virtual time pass until the operation ends. */
async function settle(operation: Promise<void>): Promise<void> {
  let pending = true;
  const end = () => {
    pending = false;
  };
  operation.then(end, end);
  while (pending) await vi.advanceTimersByTimeAsync(1000);
  return operation;
}

test('install replaces the agents of this and of the old releases, uninstall leaves none', async () => {
  const { control, agents } = fixture({ loaded: [LABEL, OLD_LABEL] });
  expect(control.isInstalled()).toBe(false);
  mkdirSync(join(home, 'Library', 'LaunchAgents'), { recursive: true });
  writeFileSync(agentFile(OLD_LABEL), '');

  await settle(control.install());
  expect([...agents.keys()]).toEqual([LABEL]);
  expect(control.isInstalled()).toBe(true);
  expect(existsSync(agentFile(OLD_LABEL))).toBe(false);
  expect(existsSync(join(home, 'Library', 'Logs', 'Radadaz Ozoraro'))).toBe(true);
  expect(statSync(agentFile(LABEL)).mode & 0o777).toBe(0o644);
  const definition = readFileSync(agentFile(LABEL), 'utf8');
  expect(definition).toContain(`<string>${home}/R&amp;D &quot;app&quot;/relay/bin/node</string>`);
  expect(definition).toMatch(/<key>AssociatedBundleIdentifiers<\/key>\s*<array>\s*<string>app\.dormelo\.desktop</);

  await settle(control.uninstall());
  await settle(control.uninstall());
  expect([...agents.keys()]).toEqual([]);
  expect(control.isInstalled()).toBe(false);
});

test('reset waits for a relay that is still ending its streams', async () => {
  const { control, agents, calls } = fixture({ loaded: [LABEL], endsAfter: 5, refusals: 2 });
  await settle(control.reset());
  expect(calls).toEqual([]); // nothing is installed

  mkdirSync(join(home, 'Library', 'LaunchAgents'), { recursive: true });
  writeFileSync(agentFile(LABEL), '');
  await settle(control.reset());
  expect([...agents]).toEqual([[LABEL, 0]]); // a new one, which has no streams yet
});

function addProgram(resources = 'R&D "app"'): void {
  const program = join(home, resources, 'relay', 'bin', 'node');
  mkdirSync(dirname(program), { recursive: true });
  writeFileSync(program, '');
}

test('a relay that launchd has no more, as after a quit in the middle of an update, is loaded again', async () => {
  addProgram();
  const { control, agents } = fixture();
  await settle(control.install());
  agents.clear();
  expect([await control.ensureRunning?.(), await control.ensureRunning?.()]).toEqual([true, false]);
  expect([...agents.keys()]).toEqual([LABEL]);
});

test('a moved app registers its relay anew, once, and so does one whose former version has defined it otherwise', async () => {
  addProgram();
  const { control, calls } = fixture();
  expect(await control.ensureRunning?.()).toBe(false);
  await settle(control.install());
  expect(await control.ensureRunning?.()).toBe(false);
  expect(calls).toHaveLength(4); // the last was refused

  renameSync(join(home, 'R&D "app"'), join(home, 'Applications'));
  const { control: moved, calls: later } = fixture({ loaded: [LABEL], resources: 'Applications' });
  const looks = Promise.all([moved.ensureRunning?.(), moved.ensureRunning?.()]);
  await settle(looks.then(() => {}));
  expect(await looks).toEqual([true, false]);
  expect(later).toHaveLength(4);
  const definition = readFileSync(agentFile(LABEL), 'utf8');
  expect(definition).toContain(`<string>${home}/Applications/relay/bin/node</string>`);

  writeFileSync(agentFile(LABEL), definition.replace('AssociatedBundleIdentifiers', 'Former'));
  const { control: updated } = fixture({ loaded: [LABEL], resources: 'Applications' });
  const updates = Promise.all([updated.ensureRunning?.(), updated.ensureRunning?.()]);
  await settle(updates.then(() => {}));
  expect(await updates).toEqual([true, false]);
  expect(readFileSync(agentFile(LABEL), 'utf8')).toBe(definition);
});

test('a relay that came from the disk image follows the app to Applications, and stays there', async () => {
  const onDiskImage = 'AppTranslocation/1/d/Resources';
  const places = [onDiskImage, 'Applications', onDiskImage];
  for (const resources of places) addProgram(resources);
  await settle(fixture({ resources: onDiskImage }).control.install());
  const registered = [];
  for (const resources of places) {
    await settle(Promise.resolve(fixture({ loaded: [LABEL], resources }).control.ensureRunning?.()).then(() => {}));
    registered.push(/(\w+)\/relay\/bin/.exec(readFileSync(agentFile(LABEL), 'utf8'))?.[1]);
  }
  expect(registered).toEqual(['Resources', 'Applications', 'Applications']);
});

test('a relay that launchd does not load is an error', async () => {
  const { control } = fixture({ bootstrapCode: 5 });
  await expect(settle(control.install())).rejects.toMatchObject({
    message: 'launchctl bootstrap failed (5)',
    i18nKey: 'errors.serviceStartFailed',
  });
});
