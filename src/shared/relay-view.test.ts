import { describe, expect, test } from 'vitest';
import { createTranslator } from './i18n';
import type { RelayCameraStatus, RelayStatus } from './relay-status';
import { type RunningRelayView, relayView } from './relay-view';

const camera = (state: string, more: object = {}) =>
  ({ id: state, name: `The ${state} one`, state, ...more }) as RelayCameraStatus;
const status = (more: object): RelayStatus => ({
  state: 'sharing',
  signedIn: true,
  paused: false,
  cameras: [],
  ...more,
});
const view = (more: object, options?: object) => relayView(status(more), options) as RunningRelayView;
const warnings = [{ code: 'low-power-mode' }];

describe('the state at a glance', () => {
  const [on, off] = [camera('sharing'), camera('unreachable')];
  test.each([
    [{ cameras: [on, on, off] }, 'green', 'Sharing cameras (2 of 3)', true],
    [{ cameras: [on], power: { warnings } }, 'amber', 'Sharing cameras (1 of 1)', true],
    [{ state: 'partial', cameras: [on, off, off, off] }, 'amber', 'Sharing some cameras (1 of 4)', true],
    [{ cameras: undefined }, 'green', 'Sharing cameras (0 of 0)', true],
    [{ authError: 'expired' }, 'green', 'Sign in again to keep sharing cameras', false],
    [{ state: 'signed-out' }, 'grey', 'Not sharing: sign in to share cameras', false],
    [{ state: 'connecting' }, 'amber', 'Connecting…', true],
    [{ state: 'paused' }, 'grey', 'Sharing paused', true],
    [{ state: 'premium-required' }, 'grey', 'Premium needed to share cameras away from home', true],
    [{ state: 'error' }, 'red', 'Cameras not shared: needs attention', true],
    [{ state: 'of-a-newer-service' }, 'grey', 'Cameras not shared: needs attention', true],
  ])('%o is %s', (more, color, title, signedIn) => {
    expect(view(more)).toMatchObject({ color, title, signedIn, running: true, canInstall: false });
  });

  test.each([
    [undefined, 'The relay service is not running', false],
    [true, 'The relay service is not running', false],
    [false, 'The relay service is not installed', true],
  ])('without a status, installed: %s', (serviceInstalled, title, canInstall) => {
    const nothing = { color: 'grey', running: false, cameras: [], warnings: [], sleep: null };
    expect(relayView(null, { serviceInstalled })).toEqual({ ...nothing, title, canInstall });
  });
});

test('cameras', () => {
  const shown = view({
    cameras: [
      camera('sharing', { viewers: 2, audio: 'PCMU' }),
      camera('login-refused', { tapo: {}, audio: 'unsupported:opus' }),
      camera('needs-login', { tapo: { password: 'set', checked: true }, audio: 3 }),
      camera('dreaming'),
    ],
  }).cameras;
  expect(shown).toMatchObject([
    { text: 'Shared', viewers: 2, sharing: true, needsLogin: false, tapo: null, audioNote: null },
    { viewers: 0, sharing: false, needsLogin: true, tapo: { state: 'none', checked: false } },
    { needsLogin: true, tapo: { state: 'set', checked: true }, audioNote: null },
    { text: 'dreaming', sharing: false, needsLogin: false },
  ]);
  expect(shown[1]?.audioNote).toMatch(/^No sound\./);
});

test.each([
  ['low-power-mode', 'darwin', 'Low Power Mode is on', 'In System Settings, open Battery.'],
  ['low-power-mode', 'win32', 'Low Power Mode is on', null],
  ['on-battery', 'linux', 'On battery: the computer may sleep and stop sharing', null],
  ['solar-flare', 'darwin', 'The computer may sleep and stop sharing', null],
])('the warning %s on %s', (code, os, title, howTo) => {
  const [warning] = view({ power: { warnings: [{ code }] } }, { os }).warnings;
  expect(warning).toMatchObject({ code, title });
  expect(warning?.howTo ?? null).toEqual(howTo && expect.stringContaining(howTo));
});

test('in another language, with the note of a recent sleep', async () => {
  const { t, setLocale } = createTranslator();
  await setLocale('es');
  const power = { warnings: [], lastSleep: { endedAt: '2026-01-02T03:00:00Z', minutes: 7 } };
  const now = Date.parse('2026-01-02T04:00:00Z');
  const spanish = view({ power, state: 'paused', paused: true }, { t, now });
  expect(spanish).toMatchObject({ title: t('status.overall.paused'), paused: true, keepingAwake: false });
  expect(spanish.title).not.toBe('Sharing paused');
  expect(spanish.sleep).toContain('7');
  expect(view({ power }, { now: now + 6 * 3_600_000 }).sleep).toBeNull();
});
