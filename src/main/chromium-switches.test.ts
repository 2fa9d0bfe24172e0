import { expect, test } from 'vitest';
import { dropSwitches } from './chromium-switches';

test.each([
  ['--remote-debugging-port=9222', 'remote-debugging-port'],
  ['-remote-debugging-pipe', 'remote-debugging-pipe'],
  ['/Remote-Debugging-Port=9222', 'remote-debugging-port'],
  ['\u0085--log-net-log="C:\\log" ', 'log-net-log'],
  ['--no-sandbox', undefined],
  ['--', undefined],
])('%j drops %s', (arg, name) => {
  const dropped: string[] = [];
  dropSwitches({ removeSwitch: (one) => void dropped.push(one) }, [arg]);
  expect(dropped).toEqual(name ? [name] : []);
});
