import { expect, test, vi } from 'vitest';
import { fakeRun } from '../../test/stand-ins/fake-run';
import { DisplayPower } from './display-power';

function fixture(platform: string, answer?: Parameters<typeof fakeRun>[0]) {
  const system = fakeRun(answer);
  const held = new Map<number, string>();
  let lastId = 0;
  const powerSaveBlocker = {
    start: (type: string) => {
      held.set(lastId, type);
      return lastId++;
    },
    stop: (id: number) => {
      if (!held.delete(id)) throw new Error('not started');
      return true;
    },
    isStarted: (id: number) => held.has(id),
  };
  const warn = vi.fn<(message: unknown) => void>();
  const power = new DisplayPower({ platform, exec: system.exec, powerSaveBlocker, log: { warn } });
  return { power, system, held, powerSaveBlocker, warnings: () => warn.mock.calls.map(([message]) => message) };
}

test('macOS turns the display off and on', async () => {
  const { power, system } = fixture('darwin');
  expect(await power.sleep()).toEqual({ off: true });
  power.release();
  expect(await power.wake()).toEqual({ on: true });
  expect(system.calls).toMatchObject([
    { command: ['/usr/bin/pmset', 'displaysleepnow'], timeoutMs: 10_000 },
    { command: ['/usr/bin/caffeinate', '-u', '-t', '2'], timeoutMs: 10_000 },
  ]);
});

test('Windows posts the power message, and moves the mouse by nothing', async () => {
  const { power, system } = fixture('win32');
  expect([await power.sleep(), await power.wake()]).toEqual([{ off: true }, { on: true }]);
  const [off, on] = system.commands();
  const shell = ['powershell.exe', '-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-Command'];
  expect([off?.slice(0, -1), on?.slice(0, -1)]).toEqual([shell, shell]);
  expect(off?.at(-1)).toMatch(/; \[void\]\[DM\.U\]::PostMessage\(0xFFFF, 0x0112, 0xF170, 2\)$/);
  expect(on?.at(-1)).toMatch(/; \[DM\.U\]::mouse_event\(1, 0, 0, 0, 0\)$/);
});

test.each([
  [100, 'the computer would fall asleep'],
  [1, 'exit 1'], // as where Windows forbids such scripts: nobody knows then
])(
  'a Windows computer that may fall asleep with its display (%i) keeps that on while the screen is dark',
  async (code, reason) => {
    const { power, system, held, warnings } = fixture('win32', () => code);
    expect(await power.sleep()).toEqual({ off: false });
    expect(system.commands()[0]?.at(-1)).toMatch(/if \(\$capabilities\[20\]\) { exit 100 }; .+PostMessage/);
    expect([...held.values()]).toEqual(['prevent-app-suspension', 'prevent-display-sleep']);
    expect(warnings()).toEqual([`dark screen: turning the display off failed (${reason})`]);
    power.release();
    expect(held.size).toBe(0);

    const late = power.sleep();
    power.release();
    await late;
    expect(held.size).toBe(0);
  },
);

test.each([
  ['exits with 1', () => 1, 'exit 1'],
  ['is ended after its time', () => null, 'exit null'],
  [
    'is missing',
    () => {
      throw Object.assign(new Error('spawn pmset ENOENT'), { code: 'ENOENT' });
    },
    'ENOENT',
  ],
])('a command that %s changes nothing and is logged', async (_title, answer, reason) => {
  const { power, held, warnings } = fixture('darwin', answer);
  expect(await power.sleep()).toEqual({ off: false });
  expect(held.size).toBe(1);
  expect(await power.wake()).toEqual({ on: false });
  expect(warnings()).toEqual([
    `dark screen: turning the display off failed (${reason})`,
    `dark screen: turning the display on failed (${reason})`,
  ]);
});

test('the app stays awake from the first sleep until the release, also where no display command exists', async () => {
  const { power, held, system } = fixture('linux');
  power.release();
  expect(await power.sleep()).toEqual({ off: false });
  await power.sleep();
  await power.wake();
  expect([...held.values()]).toEqual(['prevent-app-suspension']);
  held.clear(); // stopped by something else
  await power.sleep();
  expect(held.size).toBe(1);
  power.release();
  power.release();
  expect(held.size).toBe(0);
  expect(system.calls).toEqual([]);
});

test('a blocker that does not start is logged, and the display still goes off', async () => {
  const { power, powerSaveBlocker, warnings } = fixture('darwin');
  powerSaveBlocker.start = () => {
    throw new Error('no bus');
  };
  expect(await power.sleep()).toEqual({ off: true });
  expect(warnings()).toEqual(['dark screen: could not keep the app awake (no bus)']);
});
