/*
 * Checks the words for relay, camera and power states in English, the default when no translator
 * is passed. Known states need a text, while unknown ones take the fallback of the function asked.
 * Advice depends on the system, and the sleep note on a fixed time handed in as now.
 */
import { describe, expect, test } from 'vitest';
import { POWER_CODES } from './relay-status';
import {
  CAMERA,
  cameraLabel,
  OVERALL,
  overallLabel,
  PREMIUM_HELP,
  powerHowTo,
  powerTitle,
  sleepNote,
} from './status-text';

test('every state and power condition has a text of its own', () => {
  const texts = [...Object.values(OVERALL), ...Object.values(CAMERA), ...POWER_CODES.map((code) => powerTitle(code))];
  // A text that is missing shows its key.
  expect([...texts, PREMIUM_HELP].filter((text) => !text || /^(status|power)\./.test(text))).toEqual([]);
  expect(overallLabel('not-running')).toBe('Relay service not running');
  expect(cameraLabel('needs-login')).toBe("Needs the camera's user name and password");
});

// Each function answers an unknown word in its own way: nothing, the word itself, or a general
// title.
test('unknown states', () => {
  expect(overallLabel('starting')).toBeUndefined();
  expect(cameraLabel('starting')).toBe('starting');
  expect(powerTitle('solar-flare')).toBe('The computer may sleep and stop sharing');
});

test.each([
  ['on-battery', ['darwin', 'win32']],
  ['low-power-mode', ['darwin']],
  ['lid-closed', ['darwin']],
  ['modern-standby', ['win32']],
  ['sleeps-on-battery', ['win32']],
  ['keep-awake-failed', ['darwin', 'win32']],
  ['solar-flare', []],
])('%s: advice on %j', (code, systems) => {
  // Where there is no advice the result is undefined, so the filter keeps the systems that have
  // some.
  expect(['darwin', 'linux', 'win32'].filter((os) => powerHowTo(code, os))).toEqual(systems);
});

describe('the note after a sleep', () => {
  const now = Date.parse('2026-03-01T12:00:00Z');
  const note = 'Sharing reconnected after the computer slept for 12 min';
  // 06:00:00 is exactly six hours before noon and still counts; one second earlier is too old, and
  // one second after noon lies in the future.
  test.each([
    ['2026-03-01T11:50:00Z', note],
    ['2026-03-01T06:00:00Z', note],
    ['2026-03-01T05:59:59Z', undefined],
    ['2026-03-01T12:00:01Z', undefined],
    ['yesterday', undefined],
    ['', undefined],
  ])('ended at %j', (endedAt, expected) => {
    expect(sleepNote({ endedAt, minutes: 12 }, now)).toBe(expected);
  });
  test('no sleep', () => expect(sleepNote(null, now)).toBeUndefined());
});
