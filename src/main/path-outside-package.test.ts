import { expect, test } from 'vitest';
import { pathOutsidePackage } from './path-outside-package';

const LOGS = String.raw`C:\Users\Ann\AppData\Local\Radadaz Ozoraro\logs`;

test.each([
  [
    String.raw`C:\Program Files\WindowsApps\12345Dormelo.Dormelo_0.2.23.0_x64__8wekyb3d8bbwe\app\resources`,
    String.raw`C:\Users\Ann\AppData\Local\Packages\12345Dormelo.Dormelo_8wekyb3d8bbwe\LocalCache\Local\Radadaz Ozoraro\logs`,
  ],
  [String.raw`C:\Program Files\Radadaz Ozoraro\resources`, LOGS],
])('of the program in %s, others find the logs in %s', (resources, path) => {
  expect(pathOutsidePackage(LOGS, resources)).toBe(path);
});
