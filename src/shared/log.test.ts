/*
 * Checks the finished log lines through a sink that records them: their layout, the redaction, and
 * the level, which is read anew at every write.
 */
import { expect, it } from 'vitest';
import { createLogger } from './log';

const TIME = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z /;

function recorder() {
  const lines: string[] = [];
  const add = (line: string) => {
    expect(line).toMatch(TIME);
    lines.push(line.replace(TIME, ''));
  };
  // Without info or warn here, those levels fall back to log; the suffix shows that error took its
  // own way.
  return { lines, sink: { log: add, error: (line: string) => add(`${line} to error`) } };
}

it('writes one line of level, component, message and fields', () => {
  const { lines, sink } = recorder();
  const log = createLogger('desktop', { level: 'info', sink });
  log.info('from 192.0.2.1\nand\r\nmore');
  log.child('tray').error('failed', { token: 'x', tries: 2 });
  log.warn('none', null);
  expect(lines).toEqual([
    'INFO [desktop] from <ip> and more',
    'ERROR [desktop/tray] failed {"token":"<redacted>","tries":2} to error',
    'WARN [desktop] none null',
  ]);
});

it('follows the level while it runs, an unknown one as info', () => {
  const { lines, sink } = recorder();
  let level = 'warn';
  const log = createLogger('relay', { level: () => level, sink }).child('power');
  log.info('quiet');
  // An unknown level counts as info, 20, so debug at 10 is dropped and info is written.
  level = 'loud';
  log.debug('quiet');
  log.info('heard');
  level = 'debug';
  log.debug('heard');
  expect(lines).toEqual(['INFO [relay/power] heard', 'DEBUG [relay/power] heard']);
});
