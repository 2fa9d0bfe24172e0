import { expect, test } from 'vitest';
import { DEFAULT_TURN_URL } from '../../config';
import { buildRtcConfiguration } from './rtcConfiguration';

test.each([
  [['turns:one.example:5349', null, 'two.example'], ['turns:one.example:5349']],
  [[null], DEFAULT_TURN_URL],
  [undefined, DEFAULT_TURN_URL],
])('of the relay addresses %j the browser gets %j', (urls, expected) => {
  const credentials = { username: 'u', credential: 'c', urls: urls as string[] };
  expect(buildRtcConfiguration(credentials).iceServers?.[1]?.urls).toEqual(expected);
});
