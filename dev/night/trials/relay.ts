// A relay service and its Wi-Fi camera: what it says and what it sends need not agree.
import { type Stage, sleep } from '../stage';
import { acknowledge, expectCalm, expectWaking } from '../verdicts';
import { paint } from './film';
import { loss, repeat, type Trial, type Trials } from './trial';

/** The relay service has lost its Wi-Fi camera, repeats the last frame and says so. */
async function loseSource({ films, cameras }: Stage): Promise<void> {
  // The frames go on and all look the same, unlike `freeze(true)`, after which none come. A count
  // of frames alone would find nothing wrong here.
  await paint(films.Crib, 'still');
  // Only a message: it changes nothing in the picture, which is why the line above has to stop it.
  cameras.Crib.sourceReconnecting();
}

/** Its words are no loss: the picture moves on, and once it stops the parent is woken as ever. */
const words = (how: string, say: (stage: Stage) => unknown): Trial => ({
  watched: ['Crib'],
  // The freeze at the end shows that the words have not dulled the watch: whatever the relay said
  // before, a real loss still has to wake the parent. `say` has to leave a moving picture behind,
  // or the calm would not hold.
  async run(stage) {
    const since = Date.now();
    await say(stage);
    await expectCalm(stage, 150, { how, since });
    await stage.cameras.Crib.freeze(true);
    await expectWaking(stage, { name: `${stage.name}, then lost`, how: 'then no more frames come', from: 'since' });
  },
});

/**
 * `sourceStalled` is used in three ways here: `true` reports a stall, `false` reports that there
 * is none, and without a value the report leaves the question open.
 */
export const relayTrials: Trials = {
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
      // 40 s of reconnecting and 20 s until the next round make the minute in the text. The freeze
      // is never lifted, so each "restored" is untrue.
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
      // 27 s of searching and 3 s taken back make 30 s. Such short good news must not put the
      // alarm off for ever, as the picture stays the same throughout.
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
      // After this break the parent has a new socket, on which the relay does not say again that
      // it is reconnecting. What was known before has to outlast the change.
      stage.services.dropSockets({ mode: 'parent' });
    },
    { watched: ['Crib'], from: 'since', patience: 300 },
  ),
  'wifi-camera-gone-and-never-mentioned-again': loss(
    "the same, and 20 s later the parent's socket is renewed; the relay's reports never say whether its picture stalls",
    async (stage) => {
      await loseSource(stage);
      // This report carries no word on a stall, so it must not be taken for a sign that the
      // picture is well.
      stage.cameras.Crib.sourceStalled();
      await sleep(20);
      stage.services.dropSockets({ mode: 'parent' });
    },
    { watched: ['Crib'], from: 'since', patience: 300 },
  ),
  'relay-searches-and-reports-nothing-wrong': loss(
    'the relay says reconnecting and repeats the last frame; its reports go on without a stall, as it has no stream',
    async (stage) => {
      await loseSource(stage);
      // The report denies a stall while the relay is still searching and the picture repeats
      // itself. The denial must not outweigh the two.
      stage.cameras.Crib.sourceStalled(false);
    },
    { watched: ['Crib'], from: 'since' },
  ),
  'relay-reports-a-stall-for-10s': words(
    'the relay reports sourceStalled for 10 s, and later leaves the field out; the picture moves all the time',
    async ({ cameras: { Crib } }) => {
      Crib.sourceStalled(true);
      await sleep(10);
      Crib.sourceStalled();
    },
  ),
  'relay-starts-anew-while-it-searches': words(
    'the relay says reconnecting, and starts anew 10 s later; it has its camera, and nothing to restore',
    async (stage) => {
      await loseSource(stage);
      await sleep(10);
      // `loseSource` has painted the still picture into the former page only, so the camera
      // started next draws a moving one again. It never says "restored", and calm is expected all
      // the same.
      await stage.cameras.Crib.kill();
      await stage.film('Crib');
    },
  ),
  'relay-hands-over-while-it-searches': words(
    'the relay says reconnecting, another computer takes over, and the first one says so once more before it goes',
    async (stage) => {
      // Kept before `film('Crib')` puts the new device in its place, as the former one has to
      // speak and close later.
      const former = stage.cameras.Crib;
      await loseSource(stage);
      await sleep(10);
      await stage.film('Crib');
      await sleep(5);
      // Old news from the device that has been replaced: it comes 5 s after the handover and must
      // not be held against the new one, whose picture moves.
      former.sourceReconnecting();
      await sleep(10);
      await former.close();
    },
  ),
  'relay-is-wrong': {
    watched: ['Crib'],
    async run(stage) {
      const { Crib } = stage.cameras;
      // Never taken back and contrary to the picture, which moves on. Here the words alone, if
      // they last, have to wake the parent.
      Crib.sourceReconnecting();
      await expectWaking(stage, { how: 'the relay says reconnecting for good, and its picture moves', from: 'since' });
      // Closes the first alert, so that the alarm expected below can only come from the frames
      // that stop afterwards.
      await acknowledge(stage);
      await sleep(10);
      await Crib.freeze(true);
      const how = 'the parent has closed the alert; then no more frames come';
      await expectWaking(stage, { name: `${stage.name}, then lost`, how, from: 'since' });
    },
  },
};
