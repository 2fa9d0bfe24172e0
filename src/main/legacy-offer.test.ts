import { afterEach, expect, test } from 'vitest';
import { playDesktop } from '../../test/stand-ins/fake-shell';
import type { LegacyInstall } from './legacy-cleanup';

let desktop: ReturnType<typeof playDesktop>;
afterEach(() => desktop.clean());

/** The answer is the number of the button. */
function start(answer: number, { failed = [] as string[], installed = true, platform = 'linux' } = {}) {
  let removals = 0;
  const legacyInstall: LegacyInstall = {
    find: async () => ({ found: true, apps: [] }),
    remove: async () => {
      removals += 1;
      return { failed };
    },
  };
  const service = { installed };
  desktop = playDesktop({
    platform,
    legacyInstall,
    serviceControl: {
      kind: 'launch-agent',
      isInstalled: () => service.installed,
      async install() {
        service.installed = true;
      },
      uninstall: async () => {},
      reset: async () => {},
    },
  });
  desktop.answerBox = async () => answer;
  desktop.controller.start({ hidden: true });
  return { removals: () => removals };
}
const offered = () => desktop.boxes.map(({ message }) => message);
const settled = () => new Promise((resolve) => setTimeout(resolve, 5));
const QUESTION = 'Remove the old Zizeraz Adov app?';

test('the old app is removed when the user agrees, and what is left is named', async () => {
  const { removals } = start(0, { failed: ['/Applications/Old.app', '/old data'] });
  await settled();
  expect(removals()).toBe(1);
  expect(offered()).toEqual([QUESTION, 'Some of the old app could not be removed']);
  expect(desktop.boxes[1]?.detail).toBe('Delete these by hand:\n/Applications/Old.app\n/old data');
  expect(desktop.lines).toContain('INFO [desktop] Old Zizeraz Adov install removed, except 2 item(s)');
});

test.each([
  [1, 2],
  [2, 1],
])('after answer %i there are %i offers in two starts', async (answer, offers) => {
  const { removals } = start(answer);
  await settled();
  await desktop.controller.installService();
  await settled();
  expect(offered()).toHaveLength(offers);
  expect(removals()).toBe(0);
});

test('on macOS the offer waits for the window, to which it belongs', async () => {
  start(1, { platform: 'darwin' });
  await settled();
  expect(offered()).toEqual([]);
  desktop.controller.showWindow();
  await settled();
  expect(desktop.boxes).toMatchObject([{ message: QUESTION, window: desktop.windows[0] }]);
});

test("the offer waits for this app's own service, and there is one at a time", async () => {
  start(0, { installed: false });
  await settled();
  expect(offered()).toEqual([]);
  desktop.answerBox = () => new Promise(() => {});
  await Promise.all([desktop.controller.installService(), desktop.controller.installService()]);
  await settled();
  expect(offered()).toEqual([QUESTION]);
});
