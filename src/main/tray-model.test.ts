/*
 * Compares the tray's menu and tooltip with complete expected texts, so a changed word or a
 * changed order of lines fails a test. A small reader flattens menu items to strings, and a table
 * pairs those lists with the status and options that lead to them. The time is passed in, which
 * keeps the note on the last sleep independent of when the tests run. The last test holds the tray
 * pictures to the colours of the pages.
 */
import type { NativeImage } from 'electron';
import { expect, test } from 'vitest';
import type { RelayStatus } from '../shared/relay-status';
import { STATUS_HEX, type StatusColor } from '../shared/relay-summary';
import { COLORS, trayImage } from './tray-images';
import { menuItems, tooltip } from './tray-model';

const now = Date.parse('2026-01-02T04:00:00Z');
const sharing: RelayStatus = {
  state: 'sharing',
  signedIn: true,
  paused: false,
  cameras: [
    { id: '1', name: 'Nursery', state: 'sharing', viewers: 2 },
    { id: '2', name: 'Hall', state: 'unreachable' },
  ],
};
/**
 * The sleep ended at 03:00, one hour before the fixed 04:00, and is still expected in both the
 * menu and the tooltip.
 */
const power: RelayStatus['power'] = {
  warnings: [{ code: 'on-battery' }],
  lastSleep: { endedAt: '2026-01-02T03:00:00Z', minutes: 7 },
};

/** The menu as somebody reads it: information in brackets, boxes with their ticks. */
const read = (...args: Parameters<typeof menuItems>) =>
  menuItems(args[0], { now, ...args[1] }).map((item) => {
    if (item.type === 'separator') return '-';
    if (item.enabled === false) return `(${item.label})`;
    // A box without its tick reads "[ ] ", which keeps it apart from a plain item of the same
    // label.
    const tick = item.type === 'checkbox' ? `[${item.checked ? 'x' : ' '}] ` : '';
    return `${tick}${item.label} > ${item.action}`;
  });
/**
 * Starts with the separator that follows the information lines, so the cases need not write it
 * themselves.
 */
const top = ['-', 'Open Radadaz Ozoraro > open', 'Camera sharing settings… > relaySettings'];
/**
 * The ticks of the default options; a case that passes other options spells these lines out.
 */
const switches = ['-', '[x] Dark screen mode > toggleDarkScreenMode', '[ ] Start at login > toggleLoginItem'];
const stop = 'Stop sharing and sign out > signOut';

// After the name and the expected lines come the arguments of menuItems, and a row without options
// gets the defaults.
test.each<[string, string[], ...Parameters<typeof menuItems>]>([
  [
    'no service installed',
    ['(Relay service not running)', ...top, 'Install the relay service… > installService', ...switches, 'Quit > quit'],
    undefined,
    { serviceInstalled: false },
  ],
  [
    'a service that does not run',
    ['(Relay service not running)', ...top, '-', '[ ] Dark screen mode > toggleDarkScreenMode', 'Quit > quit'],
    null,
    { darkScreenMode: false, loginItem: false },
  ],
  [
    'sharing on battery after a sleep',
    [
      '(Sharing cameras (1 of 2))',
      '(  Nursery: Shared · 2 watching)',
      '(  Hall: Not reachable from this computer)',
      '(⚠ On battery: the computer may sleep and stop sharing)',
      '(Sharing reconnected after the computer slept for 7 min)',
      ...top,
      'Pause sharing > pause',
      stop,
      '-',
      '[x] Dark screen mode > toggleDarkScreenMode',
      '[x] Start at login > toggleLoginItem',
      'Quit (cameras stay shared) > quit',
    ],
    { ...sharing, power },
    { openAtLogin: true },
  ],
  [
    'paused',
    ['(Sharing paused)', ...top, 'Resume sharing > resume', stop, ...switches, 'Quit > quit'],
    { ...sharing, state: 'paused', paused: true, cameras: [] },
  ],
  [
    'an expired sign-in',
    [
      '(Sign in again to keep sharing cameras)',
      ...top,
      'Sign in to share cameras… > signIn',
      ...switches,
      'Quit (cameras stay shared) > quit',
    ],
    { ...sharing, authError: 'expired', cameras: [] },
  ],
  [
    'signed out',
    [
      '(Not sharing: sign in to share cameras)',
      ...top,
      'Sign in to share cameras… > signIn',
      ...switches,
      'Quit > quit',
    ],
    { ...sharing, state: 'signed-out', cameras: [] },
  ],
])('the menu for %s', (_, expected, ...args) => {
  expect(read(...args)).toEqual(expected);
});

test('the tooltip', () => {
  expect(tooltip(undefined, now)).toBe('Radadaz Ozoraro\nRelay service not running');
  expect(tooltip({ ...sharing, power }, now).split('\n')).toEqual([
    'Radadaz Ozoraro',
    'Sharing cameras (1 of 2)',
    'On battery: the computer may sleep and stop sharing',
    'Sharing reconnected after the computer slept for 7 min',
  ]);
});

test('each colour has a picture of its own, and is the one that the pages show', () => {
  // Hands back its arguments, so that the bytes and the options can be examined without Electron.
  const factory = { createFromBuffer: (...args: unknown[]) => args as unknown as NativeImage };
  const pictures = (Object.keys(COLORS) as StatusColor[]).map((name) => {
    // Grey, for instance, is 142, 142, 147 and gives #8E8E93. The entries of STATUS_HEX must be in
    // capitals to match.
    expect(`#${Buffer.from(COLORS[name]).toString('hex')}`.toUpperCase()).toBe(STATUS_HEX[name]);
    const [png, options] = trayImage(factory, COLORS[name]) as unknown as [Buffer, object];
    // A PNG holds its width at byte 16 and its height at byte 20. With a scale factor of 2, 32
    // pixels make an icon of 16 points.
    expect([png.readUInt32BE(16), png.readUInt32BE(20), options]).toEqual([32, 32, { scaleFactor: 2 }]);
    return png.toString('base64');
  });
  expect(new Set(pictures).size).toBe(4);
});
