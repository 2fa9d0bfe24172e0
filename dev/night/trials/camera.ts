// The camera's side ends, stands still, or says one thing and sends another.
import { CAMERAS, type Stage, sleep } from '../stage';
import { expectRecovery, expectRinging, expectWaking } from '../verdicts';
import { endVideo, garble, makeGarbler, paint, sendNoVideo } from './film';
import { loss, type Trial, type Trials } from './trial';

/** Once more and once more, as long as the trial lasts. */
async function repeat(everySeconds: number, act: () => unknown): Promise<never> {
  for (;;) {
    await act();
    await sleep(everySeconds);
  }
}

/** The camera films one frame now and then. */
const fewFrames = (everySeconds: number): Trial =>
  loss(
    `the camera films one frame in ${everySeconds} s`,
    async ({ cameras: { Nursery } }) => {
      await Nursery.freeze(true);
      void repeat(everySeconds, async () => {
        await sleep(everySeconds);
        await Nursery.freeze(false);
        await sleep(0.07);
        await Nursery.freeze(true);
      });
    },
    { flickers: true, patience: 320 },
  );

/** What ends for a while is back by itself afterwards, also when it has rung. */
const comesBack = (how: string, lose: (stage: Stage) => unknown): Trial => ({
  async run(stage) {
    const since = Date.now();
    await lose(stage);
    await expectWaking(stage, { how, since });
    await expectRecovery(stage, 90, { name: `${stage.name}: all is well again`, how: 'without anybody' });
  },
});

const restarts = (seconds: number): Trial =>
  comesBack(`the camera is killed, and starts under the same id ${seconds} s later`, async (stage) => {
    await stage.cameras.Nursery.kill();
    void sleep(seconds).then(() => stage.film('Nursery'));
  });

/** As when the camera's app or the relay service starts anew. */
const losesSocket = (seconds: number): Trial =>
  comesBack(`the camera's socket ends, and a new one opens ${seconds} s later at the earliest`, async (stage) => {
    const context = stage.films.Nursery.context();
    await context.setOffline(true);
    stage.services.dropSockets({ camera: CAMERAS.Nursery, mode: 'baby' });
    void sleep(seconds).then(() => context.setOffline(false));
  });

/** Which the server notices only after a while. */
const losesPackets = (seconds: number): Trial =>
  comesBack(`all packets of the camera get lost for ${seconds} s`, (stage) => void stage.cutFor('camera', seconds));

/** The relay service has lost its Wi-Fi camera, repeats the last frame and says so. */
async function loseSource({ films, cameras }: Stage): Promise<void> {
  await paint(films.Crib, 'still');
  cameras.Crib.sourceReconnecting();
}

export const cameraTrials: Trials = {
  'camera-killed': {
    async run(stage) {
      stage.signalCameras('SIGKILL');
      await expectWaking(stage, { how: "SIGKILL for all processes of the camera's browser" });
      const how = 'the alarm sounds for five minutes';
      await expectRinging(stage, 280, { name: `${stage.name}: nobody comes`, how });
    },
  },
  'camera-stopped': loss("SIGSTOP for all processes of the camera's browser", (stage) =>
    stage.signalCameras('SIGSTOP'),
  ),
  'no-frames': loss('the camera films no more frames, the connection and its sound stay', ({ cameras }) =>
    cameras.Nursery.freeze(true),
  ),
  'no-frames-parent-there': loss(
    'no more frames come while somebody uses the computer',
    async (stage) => {
      await stage.happens('Come back');
      await stage.cameras.Nursery.freeze(true);
    },
    { from: 'since' },
  ),
  'undecodable-frames': loss('frames come, and none can be decoded', ({ films }) => garble(films.Nursery), {
    before: ({ films }) => makeGarbler(films.Nursery),
  }),
  'sound-only': loss('the camera goes on with its sound only (video track replaced by none)', ({ films }) =>
    sendNoVideo(films.Nursery),
  ),
  'video-track-ended': loss("the camera's video track ends, its sound goes on", ({ films }) => endVideo(films.Nursery)),
  'one-frame-in-20s': fewFrames(20),
  'one-frame-in-100s': fewFrames(100),
  'frozen-and-flapping': loss(
    "the camera films no more frames, and the parent's socket breaks every minute",
    async ({ cameras, services }) => {
      await cameras.Nursery.freeze(true);
      void repeat(60, () => services.dropSockets({ mode: 'parent' }));
    },
    { flickers: true, patience: 420 },
  ),
  'answers-lost': loss(
    "the parent's socket breaks once; from then on the parent's answers never reach the camera",
    ({ services }) => {
      services.set({ lostSignals: { [CAMERAS.Nursery]: 'answer' } });
      services.dropSockets({ mode: 'parent' });
    },
    { patience: 260 },
  ),
  'offers-lost': loss(
    'the signaling server forgets the camera: after the next break of a socket no offer comes any more',
    ({ services, cameras }) => {
      services.set({ lostSignals: { [CAMERAS.Nursery]: 'offer' } });
      services.dropSockets({});
      return cameras.Nursery.freeze(true);
    },
    { patience: 260 },
  ),
  'restarts-in-a-loop': loss(
    "the camera's app crashes again and again, 10 s after each start",
    (stage) =>
      void repeat(10, async () => {
        await stage.cameras.Nursery.kill();
        await sleep(10);
        await stage.film('Nursery');
      }),
    { flickers: true },
  ),
  'camera-back-after-3s': restarts(3),
  'camera-back-after-20s': restarts(20),
  'camera-away-5s': losesSocket(5),
  'camera-away-15s': losesSocket(15),
  'camera-unheard-40s': losesPackets(40),
  'camera-unheard-60s': losesPackets(60),

  'same-frame-and-the-relay-says-so': loss(
    'a Wi-Fi camera is stuck: the relay repeats its last frame and reports sourceStalled',
    async ({ films, cameras }) => {
      await paint(films.Crib, 'still');
      cameras.Crib.sourceStalled(true);
    },
    { watched: ['Crib'], from: 'since' },
  ),
  'relay-reconnects-in-vain': loss(
    'a Wi-Fi camera restarts in a loop: the relay says reconnecting and restored every minute, no frame comes',
    async ({ cameras: { Crib } }) => {
      await Crib.freeze(true);
      void repeat(20, async () => {
        Crib.sourceReconnecting();
        await sleep(40);
        Crib.sourceRestored();
      });
    },
    { watched: ['Crib'], patience: 420 },
  ),
  'wifi-camera-gone': loss(
    'a Wi-Fi camera loses its power: the relay says reconnecting and repeats the last frame',
    loseSource,
    { watched: ['Crib'], from: 'since' },
  ),
  'wifi-camera-gone-restored-for-moments': loss(
    'the same, and every 30 s the relay takes it back for 3 s, while it still repeats the last frame',
    async (stage) => {
      await loseSource(stage);
      void repeat(3, async () => {
        stage.cameras.Crib.sourceReconnecting();
        await sleep(27);
        stage.cameras.Crib.sourceRestored();
      });
    },
    { watched: ['Crib'], from: 'since', patience: 300 },
  ),
  'wifi-camera-gone-one-reconnect': loss(
    "the same, and 40 s later the parent's socket breaks once; the relay does not repeat its news",
    async (stage) => {
      await loseSource(stage);
      await sleep(40);
      stage.services.dropSockets({ mode: 'parent' });
    },
    { watched: ['Crib'], from: 'since', patience: 300 },
  ),
};
