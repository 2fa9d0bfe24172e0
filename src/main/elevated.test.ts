import { expect, test } from 'vitest';
import { fakeRun } from '../../test/stand-ins/fake-run';
import { runElevated } from './elevated';
import { windowsLegacyScript } from './legacy-cleanup';
import { installScript, uninstallScript } from './service-control/windows-scripts';

const LONGEST_PATH = `C:\\${"Ann's ".repeat(42)}\\relay.exe`;

test.each([
  ['installs the relay', installScript(LONGEST_PATH, 'S-1-5-21-1111-2222-3333-1001')],
  ['removes the relay', uninstallScript(LONGEST_PATH)],
  ['removes the old app', windowsLegacyScript({ withApp: true })],
])('the script that %s fits on a command line and reads nothing that a user can set', async (_title, script) => {
  const { exec, calls, commands } = fakeRun();
  await runElevated(exec, script);
  expect(commands()[0]?.join(' ').length).toBeLessThan(30_000);
  // Also the system's own names for folders can follow a variable.
  expect(calls[0]?.elevated).not.toMatch(/\$env:\w+\b(?! =)|GetFolderPath|::ExpandEnv/i);
});
