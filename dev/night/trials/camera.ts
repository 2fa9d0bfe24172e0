// The camera's side ends or stands still.
import type { SimulatedCamera } from '../../services/simulated-camera';
import { CAMERAS, type Stage, sleep } from '../stage';
import { acknowledge, expectCalm, expectRecovery, expectRinging, expectSilence, expectWaking } from '../verdicts';
import { addVideo, endVideo, garble, hangUp, loseSignaling, makeGarbler, sendNoVideo, takeCamera } from './film';
import { loss, repeat, type Trial, type Trials } from './trial';

/** The camera films one frame now and then. */
const fewFrames = (everySeconds: number): Trial =>
  loss(
    `the camera films one frame in ${everySeconds} s`,
    ({ cameras: { Nursery } }) => Nursery.setRate(1 / everySeconds),
    { flickers: true, patience: 320 },
  );

/** What ends for a while is back by itself afterwards, also when it has rung. */
const comesBack = (how: string, lose: (stage: Stage) => unknown): Trial => ({
  async run(stage) {
    // The time is read before `lose` runs, so an alarm that comes while the loss is still being
    // arranged falls within `since` as well.
    const since = Date.now();
    // Only the beginning of the loss is awaited. Each `lose` in this file starts its way back with
    // `void`, so the wait for the alarm begins while the camera is still away.
    await lose(stage);
    await expectWaking(stage, { how, since });
    // Nothing between the alarm and this line mends or acknowledges anything. The recovery has to
    // come from what `lose` left running.
    await expectRecovery(stage, 90, { name: `${stage.name}: all is well again`, how: 'without anybody' });
  },
});

/**
 * With `restarts(3)` the new start is asked for 3 s after the kill, with `restarts(20)` 20 s after
 * it, while `expectWaking` is already waiting.
 */
const restarts = (seconds: number): Trial =>
  comesBack(`the camera is killed, and starts under the same id ${seconds} s later`, async (stage) => {
    await stage.cameras.Nursery.kill();
    // Not awaited: otherwise `comesBack` would look for the alarm only once the camera films
    // again.
    void sleep(seconds).then(() => stage.film('Nursery'));
  });

/** As when the camera's app or the relay service starts anew. */
const losesSocket = (seconds: number): Trial =>
  comesBack(`the camera's socket ends, and a new one opens ${seconds} s later at the earliest`, async (stage) => {
    // The context is kept, so that the later call brings back the same one that went offline,
    // whatever page `stage.films.Nursery` is by then.
    const context = stage.films.Nursery.context();
    // Offline has to come before the sockets are dropped, or the client could open a new one at
    // once and the gap would be gone.
    await context.setOffline(true);
    stage.services.dropSockets({ camera: CAMERAS.Nursery, mode: 'baby' });
    // This only makes a new socket possible. When it opens is up to the client's next attempt,
    // hence "at the earliest" in the text.
    void sleep(seconds).then(() => context.setOffline(false));
  });

/** Which the server notices only after a while. */
const losesPackets = (seconds: number): Trial =>
  comesBack(`all packets of the camera get lost for ${seconds} s`, (stage) => void stage.cutFor('camera', seconds));

/**
 * The stop is reported while the device is still connected, and the connection closes a second
 * later. The device is an argument, since `second-device` has two of them for the same camera.
 */
async function stopByHand(device: SimulatedCamera): Promise<void> {
  device.streamStopped();
  await sleep(1);
  await device.close();
}

/**
 * `index.ts` spreads this object together with those of the other files, and there a later key
 * replaces an equal earlier one. So a name may be used only once over all the files. Trials with a
 * single loss go through `loss` or one of the helpers above; those with several stages write their
 * own `run`.
 */
export const cameraTrials: Trials = {
  'camera-killed': {
    async run(stage) {
      stage.signalCameras('SIGKILL');
      await expectWaking(stage, { how: "SIGKILL for all processes of the camera's browser" });
      const how = 'the alarm sounds for five minutes';
      // Nobody acknowledges between the two expectations, so the ringing checked here follows the
      // first alarm without any act of the parent.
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
      // Awaited before the freeze, so that somebody is already at the computer when the frames
      // end. The other way round the loss would begin with nobody there.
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
  'black-one-frame-a-second': loss(
    "another app has taken the iPhone's camera: one black frame a second, and no end of its sound",
    takeCamera,
    { from: 'since' },
  ),
  'second-video-in-stream': {
    async run(stage) {
      // At 15 frames a second `addVideo` redraws its canvas about every 67 ms, so the stream now
      // holds two moving videos.
      await addVideo(stage.films.Nursery, 15);
      await expectCalm(stage, 20, { how: 'the phone switches its camera and leaves the former video in the stream' });
      // This stops the camera's own picture. The added canvas is drawn by a timer of its own, so
      // movement somewhere in the stream must not keep the alarm away.
      await stage.cameras.Nursery.freeze(true);
      await expectWaking(stage, { name: `${stage.name}, then still`, how: 'the one that shows stands still' });
    },
  },
  'second-video-stands-still': {
    async run(stage) {
      // A rate of 0 sets no timer in `addVideo`: the canvas is drawn once and its track stands
      // still, while the camera's own video goes on. It is the reverse of the trial above.
      await addVideo(stage.films.Nursery, 0);
      await expectCalm(stage, 150, { how: 'the same, and only the former video moves, which shows' });
    },
  },
  'hangs-up-alone': {
    async run(stage) {
      const since = Date.now();
      // `hangUp` closes the peer connections in the camera's page and touches no socket, so
      // signaling stays there for a new connection.
      await hangUp(stage.films.Nursery);
      const how = "the camera's side alone closes the connection, and stays in its room";
      await expectCalm(stage, 60, { how, since });
    },
  },
  'signaling-gone-picture-there': {
    async run(stage) {
      // The time is read before anything breaks. 15 + 8 + 60 = 83 s pass until `expectCalm` is
      // called, and `since` makes it cover them too.
      const since = Date.now();
      // `loseSignaling` takes away the `disconnect` listeners and then disconnects. After such a
      // call socket.io does not reconnect by itself, so the socket stays closed for the rest of
      // the trial.
      await loseSignaling(stage.films.Nursery);
      await sleep(15);
      await stage.cameras.Nursery.freeze(true);
      await sleep(8);
      // 0.4 frames a second is one in 1 / 0.4 = 2.5 s, the figure given in `how`. Keep the two in
      // step.
      await stage.cameras.Nursery.setRate(0.4);
      await sleep(60);
      await stage.cameras.Nursery.freeze(false);
      const how = "the camera's socket ends for good and its picture goes on; 8 s bring no frame, 60 s one in 2.5 s";
      await expectCalm(stage, 60, { how, since });
      // The camera has no socket any more, so nothing can be said about this loss over signaling.
      // The missing frames have to be enough.
      await stage.cameras.Nursery.freeze(true);
      await expectWaking(stage, { name: `${stage.name}, then lost`, how: 'then no more frames come' });
    },
  },
  'second-device': {
    async run(stage) {
      // Kept before `film` is called, since `stage.cameras.Nursery` stands for the newer device
      // afterwards, and the first one has to be stopped later.
      const first = stage.cameras.Nursery;
      await stage.film('Nursery');
      await sleep(10);
      // This stops the second device; `first` goes on filming under the same camera id, so its
      // stop must not count as the end of the camera.
      await stopByHand(stage.cameras.Nursery);
      await expectCalm(stage, 40, { how: 'another device films as the same camera for 10 s, and is stopped by hand' });
      await stage.film('Nursery');
      await sleep(10);
      // Now the older device leaves and the newer one remains, so both orders of leaving are
      // tried.
      await stopByHand(first);
      const how = 'it films once more, and the first one is stopped by hand';
      await expectCalm(stage, 40, { name: `${stage.name} goes on alone`, how });
      // Read anew, so that the calm stages before do not count in the wait for this alarm.
      const since = Date.now();
      await stopByHand(stage.cameras.Nursery);
      await expectWaking(stage, { name: `${stage.name}, then none`, how: 'it is stopped by hand as well', since });
    },
  },
  'told-once': {
    async run(stage) {
      await stage.cameras.Nursery.freeze(true);
      await expectWaking(stage, { how: 'the camera films no more frames' });
      // There has to be an alert before it can be closed, so this follows `expectWaking`. What
      // comes after is a second loss of a camera whose first loss the parent knows.
      await acknowledge(stage);
      await sleep(30);
      await stage.cameras.Nursery.kill();
      const how = 'the parent has closed the alert; later the phone gives up and leaves';
      await expectSilence(stage, { how, why: 'the parent knows' });
    },
  },
  'one-frame-in-20s': fewFrames(20),
  'one-frame-in-100s': fewFrames(100),
  'frozen-and-flapping': loss(
    "the camera films no more frames, and the parent's socket breaks every minute",
    async ({ cameras, services }) => {
      await cameras.Nursery.freeze(true);
      // Left running, so that the parent's socket goes on breaking while the trial waits for its
      // alarm.
      void repeat(60, () => services.dropSockets({ mode: 'parent' }));
    },
    { flickers: true, patience: 420 },
  ),
  'answers-lost': loss(
    "the parent's socket breaks once; from then on the parent's answers never reach the camera",
    ({ services }) => {
      // Set before the socket breaks, so that the signals exchanged after the break already fall
      // under it. The key is the camera's id, not its name.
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
      // Frozen last, when new offers are already being lost. The promise is returned so that the
      // caller can wait for it.
      return cameras.Nursery.freeze(true);
    },
    { patience: 260 },
  ),
  'restarts-in-a-loop': loss(
    "the camera's app crashes again and again, 10 s after each start, and starts 10 s later",
    (stage) =>
      void repeat(10, async () => {
        // The camera is looked up in each round, because `film` puts a new one in its place. 10 s
        // away and 10 s between the rounds make about 20 s from one start to the next.
        await stage.cameras.Nursery.kill();
        await sleep(10);
        await stage.film('Nursery');
      }),
  ),
  'camera-back-after-3s': restarts(3),
  'camera-back-after-20s': restarts(20),
  'camera-away-5s': losesSocket(5),
  'camera-away-15s': losesSocket(15),
  'camera-unheard-40s': losesPackets(40),
  'camera-unheard-60s': losesPackets(60),
};
