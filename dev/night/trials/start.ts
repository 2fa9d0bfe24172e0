// A picture that never came, or comes late.
import { CAMERAS, inSeconds, type Stage, sleep } from '../stage';
import { expectSilence, expectWaking } from '../verdicts';
import { neverSendVideo } from './film';
import { loss, type Trials } from './trial';

/** The parent taps "Watch", and perhaps no picture ever comes. */
const watch = (stage: Stage) => void stage.parent.watch('Nursery').catch(() => {});
const NOBODY_WATCHES = { filming: ['Nursery' as const], watched: [], from: 'since' as const, patience: 260 };

export const startTrials: Trials = {
  'never-comes': loss(
    "the parent taps Watch, the camera's offers get lost",
    (stage) => {
      stage.services.set({ lostSignals: { [CAMERAS.Nursery]: 'offer' } });
      watch(stage);
    },
    NOBODY_WATCHES,
  ),
  'never-connects': loss(
    'the parent taps Watch, and no media packet gets through',
    async (stage) => {
      await stage.cut('media');
      watch(stage);
    },
    NOBODY_WATCHES,
  ),
  'comes-without-frames': loss(
    'the parent taps Watch, the camera connects and sends sound, never a frame',
    async (stage) => {
      await stage.cameras.Nursery.freeze(true);
      await neverSendVideo(stage.films.Nursery);
      watch(stage);
    },
    NOBODY_WATCHES,
  ),
  'camera-is-off': {
    filming: [],
    watched: [],
    async run(stage) {
      watch(stage);
      const how = 'the parent taps Watch, the camera is not there at all';
      await expectSilence(stage, { how, why: '"All cameras" may include one in a drawer' });
    },
  },
  'comes-after-100s': {
    filming: [],
    watched: [],
    async run(stage) {
      const since = Date.now();
      watch(stage);
      await sleep(100);
      await stage.film('Nursery');
      const first = () => stage.moved.Nursery?.[0];
      while (!first() && Date.now() < since + 200_000) await sleep(0.5);
      await stage.report({
        how: 'the parent taps Watch, the camera starts 100 s later',
        back: inSeconds((first() ?? Number.NaN) - since),
        verdict: first() ? 'kept' : 'BROKEN',
      });
      await stage.cameras.Nursery.freeze(true);
      const name = 'comes-after-100s, then frozen';
      await expectWaking(stage, { name, how: 'the camera films no more frames', from: 'since' });
    },
  },
};
