// Ordinary nights, in which nobody may be woken.
import { parentAt } from '../../../test/support/parent';
import { REFRESH } from '../../services';
import { type Way, weaken } from '../network';
import { type Stage, sleep } from '../stage';
import { expectCalm, expectWaking } from '../verdicts';
import { fallAsleep, hang, startCameraMode } from './app';
import { coarsen, paint, takeCamera } from './film';
import type { Trial, Trials } from './trial';

/** Well beyond the alarm's patience, which is where a false alarm comes from. */
const NIGHT_S = 200;

/**
 * Names a single request for `services.fail`, where `'*'` stands for all of them. Setting and
 * lifting the failure must use the same name, so both take it from here.
 */
const TURN = 'GET /auth/turn-credentials';

/** Something that happens every night. */
const hiccup = (how: string, act: (stage: Stage) => unknown): Trial => ({
  watched: ['Nursery', 'Crib'],
  // `act` is awaited, so the hiccup is over before the calm is checked; `since` is older than
  // both, so an alarm during the hiccup counts too. What an act leaves changed, as `hiccup-dark`
  // does, stays so during the check.
  async run(stage) {
    const since = Date.now();
    await act(stage);
    await expectCalm(stage, 75, { how, since });
  },
});

/**
 * The promise of `cutFor` is handed back for `hiccup` to await, unlike the `void` calls for losses
 * in the other files, which look for the alarm during the cut.
 */
const noPackets = (way: Way, seconds: number): Trial =>
  hiccup(`no packets for ${seconds} s (${way})`, (stage) => stage.cutFor(way, seconds));

/**
 * The `night-…` entries change a lasting condition and write their own `run`; the `hiccup-…`
 * entries disturb something once and share the check in `hiccup`.
 */
export const nights: Trials = {
  'night-scenes': {
    watched: ['Nursery', 'Playroom', 'Crib'],
    async run(stage) {
      // `still` draws nothing at all, so the canvas keeps its last picture. `dark` gives each
      // pixel a random grey from 6 to 11, `noise` one from 20 to 80, so these two change with
      // every frame.
      await paint(stage.films.Nursery, 'still');
      await paint(stage.films.Playroom, 'dark');
      await paint(stage.films.Crib, 'noise');
      await expectCalm(stage, NIGHT_S, { how: 'three cameras: a perfectly still room, a dark one, a noisy picture' });
    },
  },
  'night-black': {
    async run(stage) {
      // Unlike `dark`, this fills the canvas with plain `#000`: there is no noise by which one
      // frame could be told from the next.
      await paint(stage.films.Nursery, 'black');
      await expectCalm(stage, NIGHT_S, { how: 'truly black frames, 15 a second' });
    },
  },
  'night-black-from-the-start': {
    // Painted in `before` instead of `run`, so that there is no ordinary picture ahead of the
    // black one.
    before: ({ films }) => paint(films.Nursery, 'black'),
    async run(stage) {
      await expectCalm(stage, NIGHT_S, { how: 'the picture is black from the first frame on' });
    },
  },
  'night-one-frame-a-second': {
    watched: ['Nursery', 'Playroom'],
    async run(stage) {
      await paint(stage.films.Nursery, 'dark');
      // Both cameras slow down, but only Nursery was painted: its frames carry dark noise, while
      // Playroom keeps its usual picture.
      for (const name of ['Nursery', 'Playroom'] as const) await stage.cameras[name].setRate(1);
      await expectCalm(stage, NIGHT_S, {
        how: 'two phones film one frame a second: a dark room, and one without noise',
      });
    },
  },
  'night-no-relay-media-40s': {
    switches: { turn: { username: '', credential: '' } },
    async run(stage) {
      // Not awaited, so that the check runs during the 40 s without media as well as after them.
      void stage.cutFor('media', 40);
      await expectCalm(stage, 110, { how: 'the account has no TURN allowance left; no media for 40 s' });
    },
  },
  'night-unseen': {
    watched: ['Nursery', 'Playroom'],
    async run(stage) {
      await stage.parent.tile('Nursery').getByRole('button', { name: 'Audio only (no video)' }).click();
      await stage.page.locator('.desktop-sidebar-settings').click();
      await sleep(2);
      await stage.desktop.windowCard.getByRole('button', { name: 'Minimize' }).click();
      const how = "one tile's picture switched off, the Settings page shown, the window minimized";
      // No tile can be seen with the window minimized on another page, so `shown` is empty, though
      // both cameras are still watched.
      await expectCalm(stage, NIGHT_S, { how, shown: [] });
      await stage.desktop.windowCard.getByRole('button', { name: 'Restore' }).click();
      await stage.page.locator('.desktop-sidebar-monitor').click();
      // Window and page are back, but Nursery was switched to audio only and stays so. That is why
      // `shown` names Playroom alone.
      await expectCalm(stage, 10, {
        name: `${stage.name}, then seen again`,
        how: 'the Monitor page',
        shown: ['Playroom'],
      });
    },
  },
  'night-renewals-and-quality': {
    switches: { accessTokenSeconds: 200 },
    async run(stage) {
      let divisor = 1;
      const timer = setInterval(() => {
        // Goes round 1, 2, 3, 4 and back to 1. The first change comes after 30 s and gives 2, for
        // which `coarsen` halves width and height and sets 400,000 / 2 = 200,000 as the highest
        // bit rate.
        divisor = (divisor % 4) + 1;
        // Nobody awaits a timer's call, so a failure is caught here and logged instead of becoming
        // an unhandled rejection.
        coarsen(stage.films.Nursery, divisor).catch((error) => stage.log(String(error)));
      }, 30_000);
      await expectCalm(stage, 260, {
        how: 'tokens and sockets renewed every 80 s, resolution and bit rate changed every 30 s',
      });
      clearInterval(timer);
      // The counts only go to the log, to show that renewals took place at all; no number is
      // checked.
      for (const wanted of [REFRESH, 'register']) {
        stage.log(`${wanted}: ${stage.services.log.filter(({ name }) => name === wanted).length} times`);
      }
    },
  },
  'night-weak-wifi': {
    async run(stage) {
      await weaken(0.1);
      await expectCalm(stage, NIGHT_S, { how: 'one media packet in ten gets lost' });
    },
  },
  'night-clock-changes': {
    movesClock: true,
    async run(stage) {
      const since = Date.now();
      // The two moves cancel each other: 3,600,000 ms forward, then as many back, with 60 s in
      // between. A time span measured over such a jump is wrong by an hour, in either direction.
      for (const hours of [1, -1]) {
        await stage.moveClock(hours * 3_600_000);
        await sleep(60);
      }
      await expectCalm(stage, 120, { how: 'summer time begins, and ends a minute later', since });
    },
  },
  'night-other-parent': {
    async run(stage) {
      const since = Date.now();
      const other = await stage.startComputer();
      const parent = parentAt(await other.page(/#!\/monitor/));
      await parent.watch('Nursery');
      // Waits until the other computer really shows the picture. Without this it might quit before
      // it was connected, and its leaving would disturb nothing.
      await parent.expectPicture('Nursery');
      await other.stop();
      await expectCalm(stage, 140, { how: 'another computer watches the same camera for a while, and quits', since });
    },
  },
  'night-camera-switched': {
    filming: [],
    watched: [],
    // `filming` and `watched` are empty, as the only camera is the second computer, which has to
    // be in camera mode before the parent can watch it.
    async run(stage) {
      // Another computer in camera mode; the parent switches its camera, which sends a new track.
      const other = await stage.startComputer();
      await startCameraMode(await other.page(/#!\/monitor/), 'Playroom');
      await sleep(5);
      await stage.parent.watch('Playroom');
      await stage.parent.expectPicture('Playroom');
      await sleep(5);
      await stage.parent.tile('Playroom').getByRole('button', { name: 'Switch between front and back camera' }).click();
      await expectCalm(stage, 140, { how: 'the watched computer in camera mode is told to switch its camera' });
      // SIGSTOP halts the processes without ending them, so the other computer cannot say that it
      // leaves.
      stage.signalApp('SIGSTOP', '', other);
      await expectWaking(stage, {
        name: `${stage.name}, then lost`,
        how: 'the other computer stops',
        camera: 'Playroom',
      });
    },
  },

  'hiccup-own-socket': hiccup("the parent's socket breaks", ({ services }) => services.dropSockets({ mode: 'parent' })),
  'hiccup-camera-socket': hiccup("the camera's socket breaks, the client comes back at once", ({ cameras }) =>
    cameras.Nursery.drop(),
  ),
  'hiccup-all-sockets': hiccup('the signaling server starts anew: all sockets break', ({ services }) => {
    services.dropSockets({});
    // The account's sockets are named in a call of their own, as the new start of the server has
    // to break them too.
    services.dropSockets({ mode: 'account' });
  }),
  'hiccup-media-5s': noPackets('media', 5),
  'hiccup-media-20s': noPackets('media', 20),
  'hiccup-media-60s': noPackets('media', 60),
  'hiccup-signaling-30s': noPackets('signaling', 30),
  'hiccup-all-10s': noPackets('all', 10),
  'hiccup-all-30s': noPackets('all', 30),
  'hiccup-all-60s': noPackets('all', 60),
  'hiccup-camera-20s': noPackets('camera', 20),
  'hiccup-api': hiccup('the API fails for 40 s, the socket breaks', async ({ services }) => {
    // The request fails before the socket breaks, so a parent that comes back at once already
    // meets the 503. `null` lifts the failure after 40 s.
    services.fail(TURN, { status: 503 });
    services.dropSockets({ mode: 'parent' });
    await sleep(40);
    services.fail(TURN, null);
  }),
  'hiccup-services': hiccup('API, provider and signaling are out of order for 60 s', async ({ services }) => {
    // Refusal and failures are in place before the sockets drop, so no client slips back in. At
    // the end the API recovers first, and a client whose socket is accepted again finds it
    // working.
    services.set({ refuseSockets: 'out of order' });
    services.fail('*', { status: 503 });
    services.dropSockets({});
    await sleep(60);
    services.fail('*', null);
    services.set({ refuseSockets: null });
  }),
  'hiccup-busy-page': hiccup('the window hangs for 25 s', ({ page }) => hang(page, 25)),
  'hiccup-busy-again-and-again': hiccup('the window hangs for 40 s, five times in a row', async ({ page }) => {
    // Five rounds of 40 + 5 s take about 225 s, all of them within `since`. The 5 s give the page
    // a moment to run between two hangs.
    for (let times = 1; times <= 5; times += 1) {
      await hang(page, 40);
      await sleep(5);
    }
  }),
  'hiccup-camera-taken': hiccup("a call takes the iPhone's camera for 60 s", async (stage) => {
    await takeCamera(stage);
    await sleep(60);
    // `paint` has replaced `fillText` in the page and kept no original, so the black cannot be
    // undone, only painted over with another moving scene. The next line ends the slow rate.
    await paint(stage.films.Nursery, 'noise');
    await stage.cameras.Nursery.freeze(false);
  }),
  'hiccup-dark': hiccup('the camera goes dark', ({ films }) => paint(films.Nursery, 'dark')),
  'hiccup-sleep': hiccup('the computer sleeps for a minute', (stage) => fallAsleep(stage)),
};
