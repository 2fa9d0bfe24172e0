// Ordinary nights, in which nobody may be woken.
import { REFRESH } from '../../services';
import type { Way } from '../network';
import { CAMERAS, type Stage, sleep } from '../stage';
import { expectCalm } from '../verdicts';
import { startCameraMode } from './app';
import { coarsen, paint } from './film';
import type { Trial, Trials } from './trial';

const TURN = 'GET /auth/turn-credentials';

/** Each is followed by a while in which nothing may ring, and after which all pictures have to move. */
const hiccups: Record<string, (stage: Stage) => unknown> = {
  "the parent's socket breaks": ({ services }) => services.dropSockets({ mode: 'parent' }),
  "the camera's socket breaks, the client comes back at once": ({ cameras }) => cameras.Nursery.drop(),
  ...Object.fromEntries(
    (
      [
        ['media', 5],
        ['media', 20],
        ['signaling', 30],
        ['all', 10],
        ['all', 30],
        ['all', 60],
        ['media', 60],
      ] satisfies [Way, number][]
    ).map(([way, seconds]) => [
      `no packets for ${seconds} s (${way})`,
      (stage: Stage) => stage.cutFor(way as Way, seconds as number),
    ]),
  ),
  'the API fails for 40 s, the socket breaks': async ({ services }) => {
    services.fail(TURN, { status: 503 });
    services.dropSockets({ mode: 'parent' });
    await sleep(40);
    services.fail(TURN, null);
  },
  'the camera goes dark': ({ films }) => paint(films.Nursery, 'dark'),
};

/** The camera's socket ends at once, as when its app or the relay service starts anew, and comes back by itself. */
const cameraAway = (seconds: number): Trial => ({
  async run(stage) {
    const context = stage.films.Nursery.context();
    await context.setOffline(true);
    stage.services.dropSockets({ camera: CAMERAS.Nursery, mode: 'baby' });
    void sleep(seconds).then(() => context.setOffline(false));
    const how = `the camera's socket ends, and a new one opens ${seconds} s later at the earliest`;
    await expectCalm(stage, 90, { how });
  },
});

/** The camera's packets get lost, which the server notices only after a while. */
const cameraUnheard = (seconds: number): Trial => ({
  async run(stage) {
    const since = Date.now();
    await stage.cutFor('camera', seconds);
    await expectCalm(stage, 75, { how: `all packets of the camera get lost for ${seconds} s`, since });
  },
});

export const nights: Trials = {
  'night-scenes': {
    watched: ['Nursery', 'Playroom', 'Crib'],
    async run(stage) {
      await paint(stage.films.Nursery, 'still');
      await paint(stage.films.Playroom, 'dark');
      await paint(stage.films.Crib, 'noise');
      await expectCalm(stage, 600, { how: 'three cameras: a perfectly still room, a dark one, a noisy picture' });
    },
  },
  'night-black': {
    async run(stage) {
      await paint(stage.films.Nursery, 'black');
      await expectCalm(stage, 400, { how: 'truly black frames, 15 a second' });
    },
  },
  'night-one-frame-a-second': {
    async run(stage) {
      const { Nursery } = stage.cameras;
      let isOver = false;
      const film = async () => {
        while (!isOver) {
          await Nursery.freeze(true);
          await sleep(0.93);
          await Nursery.freeze(false);
          await sleep(0.07);
        }
      };
      void film();
      await expectCalm(stage, 400, { how: 'in the dark the phone films one frame a second' });
      isOver = true;
    },
  },
  'night-hiccups': {
    watched: ['Nursery', 'Crib'],
    switches: { accessTokenSeconds: 420 },
    async run(stage) {
      for (const [how, act] of Object.entries(hiccups)) {
        const since = Date.now();
        stage.log(how);
        await act(stage);
        await expectCalm(stage, 75, { how, name: `night: ${how}`, since });
        for (const name of ['Nursery', 'Crib'] as const) if (!stage.moves(name)) stage.log(`${name} does not move`);
        await stage.parent.closeAll().catch(() => {}); // the next hiccup is a night of its own
      }
    },
  },
  'night-no-relay-media-40s': {
    switches: { turn: { username: '', credential: '' } },
    async run(stage) {
      void stage.cutFor('media', 40);
      await expectCalm(stage, 110, { how: 'the account has no TURN allowance left; no media for 40 s' });
    },
  },
  'night-unseen': {
    watched: ['Nursery', 'Playroom'],
    async run(stage) {
      await stage.parent.tile('Nursery').getByRole('button', { name: 'Picture', exact: true }).click();
      await stage.page.locator('.desktop-sidebar-settings').click();
      await sleep(2);
      await stage.desktop.windowCard.getByRole('button', { name: 'Minimize' }).click();
      const how = "one tile's picture switched off, the Settings page shown, the window minimized";
      await expectCalm(stage, 420, { how });
    },
  },
  'night-renewals-and-quality': {
    switches: { accessTokenSeconds: 200 },
    async run(stage) {
      let divisor = 1;
      const timer = setInterval(() => {
        divisor = (divisor % 4) + 1;
        coarsen(stage.films.Nursery, divisor).catch((error) => stage.log(String(error)));
      }, 30_000);
      await expectCalm(stage, 420, {
        how: 'tokens and sockets renewed every 80 s, resolution and bit rate changed every 30 s',
      });
      clearInterval(timer);
      for (const wanted of [REFRESH, 'register']) {
        stage.log(`${wanted}: ${stage.services.log.filter(({ name }) => name === wanted).length} times`);
      }
    },
  },
  'night-camera-away-5s': cameraAway(5),
  'night-camera-away-15s': cameraAway(15),
  'night-camera-unheard-20s': cameraUnheard(20),
  'night-camera-unheard-40s': cameraUnheard(40),
  'night-camera-unheard-60s': cameraUnheard(60),
  'night-camera-switched': {
    filming: [],
    watched: [],
    async run(stage) {
      // Another computer in camera mode; the parent switches its camera, which sends a new track.
      const other = await stage.startComputer();
      await startCameraMode(await other.page(/#!\/monitor/), 'Playroom');
      await sleep(5);
      await stage.parent.watch('Playroom');
      await stage.parent.expectPicture('Playroom');
      await sleep(5);
      await stage.parent.tile('Playroom').getByRole('button', { name: 'Camera', exact: true }).click();
      await expectCalm(stage, 170, { how: 'the watched computer in camera mode is told to switch its camera' });
    },
  },
};
