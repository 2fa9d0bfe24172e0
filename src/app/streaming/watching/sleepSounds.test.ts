import { expect, test } from 'vitest';
import {
  instrumentChangeMessage,
  instrumentLabel,
  lastSoundOffered,
  parseSoundState,
  playChosenMessage,
  roundVolume,
  type SoundState,
  soundGroups,
  soundStatusText,
  soundTimer,
  soundVolumeMessage,
  timerChangeMessage,
} from './sleepSounds';

const NOW = 1_800_000_000_000;
const t = (key: string, values: object = {}) => [key.replace('sleepSounds.', ''), ...Object.values(values)].join(' ');

const report = (fields: object): SoundState => {
  const sounds = ['rain', 'ocean', 'hush-little-baby'];
  const state = parseSoundState({ type: 'sound-state', sounds, instruments: ['organ', 'harp'], ...fields });
  if (!state) throw new Error('not understood');
  return state;
};

test.each([
  [1.7, 1],
  [-3, 0],
  ['0.456', 0.46],
  ['loud', 0],
])('the volume %j is sent as %d', (volume, rounded) => {
  expect(roundVolume(volume)).toBe(rounded);
  expect(soundVolumeMessage('a', volume as number)).toEqual({ type: 'sound-volume', camera: 'a', volume: rounded });
});

test('plays with the chosen timer and, for a lullaby, the chosen instrument', () => {
  const state = report({ volume: 0.4 });
  expect(playChosenMessage('a', state, { instrument: 'harp', timerMinutes: null }, 'rain')).toEqual({
    type: 'sound-play',
    camera: 'a',
    sound: 'rain',
    volume: 0.4,
    timerMinutes: null,
  });
  expect(playChosenMessage('a', state, { instrument: 'harp' }, 'hush-little-baby')).toMatchObject({
    timerMinutes: 30,
    instrument: 'harp',
  });
  expect(playChosenMessage('a', state, { instrument: 'piano' }, 'hush-little-baby')).not.toHaveProperty('instrument');
});

test('a new timer or instrument reaches the camera only with a sound that it changes', () => {
  const silent = report({});
  const rain = report({ sound: 'rain', timerMinutes: 15 });
  const lullaby = report({ sound: 'hush-little-baby', timerMinutes: 15 });
  expect(timerChangeMessage('a', silent, { timerMinutes: 60 })).toBeUndefined();
  expect(timerChangeMessage('a', rain, { timerMinutes: null })).toMatchObject({ sound: 'rain', timerMinutes: null });
  expect(instrumentChangeMessage('a', rain, { instrument: 'organ' })).toBeUndefined();
  expect(instrumentChangeMessage('a', lullaby, { instrument: 'organ', timerMinutes: 60 })).toMatchObject({
    instrument: 'organ',
    timerMinutes: 15,
  });
});

test.each([
  ['the usual one', {}, {}, 30],
  ['of the playing sound', { sound: 'rain', timerMinutes: 15 }, {}, 15],
  ['none of the playing sound', { sound: 'rain' }, {}, null],
  ['the choice of none', { sound: 'rain', timerMinutes: 15 }, { timerMinutes: null }, null],
])('the shown timer: %s', (_title, fields, picks, minutes) => {
  expect(soundTimer(report(fields), picks)).toBe(minutes);
});

test.each([
  [undefined, 'unsupported'],
  [{}, 'nothingPlaying'],
  [{ sound: 'rain' }, 'playing sounds.rain'],
  [{ sound: 'rain', endsAt: NOW + 10_000 }, 'playingFor sounds.rain 1'],
  [{ sound: 'rain', endsAt: NOW + 61_000 }, 'playingFor sounds.rain 2'],
  [{ sound: 'rain', endsAt: NOW - 61_000 }, 'playingFor sounds.rain 1'],
])('the status of %j', (fields, text) => {
  expect(soundStatusText(fields && report(fields), t, NOW)).toBe(text);
});

test('offers what the camera offers', () => {
  expect(soundGroups(report({}))).toEqual([
    { key: 'noise', sounds: ['rain', 'ocean'] },
    { key: 'lullabies', sounds: ['hush-little-baby'] },
  ]);
  expect(soundGroups(undefined).flatMap(({ sounds }) => sounds)).toEqual([]);
  expect(lastSoundOffered(report({ lastSound: 'rain' }))).toBe('rain');
  expect(lastSoundOffered(report({ lastSound: 'shush' }))).toBeNull();
  expect(lastSoundOffered(report({ lastSound: 'rain', sound: 'ocean' }))).toBeNull();
  expect(instrumentLabel('harp', t)).toBe('instruments.harp');
  expect(instrumentLabel('piano', t)).toBe('experimental instruments.piano');
});
