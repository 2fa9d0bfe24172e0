// Several cameras: an alarm for one must not hide the loss of another.
import { sleep } from '../stage';
import { acknowledge, expectRinging, expectWaking } from '../verdicts';
import type { Trials } from './trial';

export const severalCamerasTrials: Trials = {
  'one-after-the-other': {
    watched: ['Nursery', 'Playroom', 'Crib'],
    async run(stage) {
      const { Nursery, Playroom, Crib } = stage.cameras;
      await Nursery.freeze(true);
      await expectWaking(stage, { name: 'one of three lost', how: 'no more frames of the first one', from: 'since' });
      await acknowledge(stage);
      await Playroom.freeze(true);
      await expectWaking(stage, {
        name: 'one of three lost and acknowledged, then a second one',
        how: 'no more frames of the second one',
        from: 'since',
      });
      await acknowledge(stage);
      await Nursery.freeze(false);
      await sleep(15);
      await Nursery.freeze(true);
      await Crib.freeze(true);
      await expectWaking(stage, {
        name: 'the first one back for 15 s and lost again',
        how: 'with a third one at the same time',
        from: 'since',
      });
      await sleep(5);
      await Crib.freeze(false);
      await sleep(12);
      await expectRinging(stage, 5, {
        name: 'two lost at the same time, one comes back',
        how: 'the alarm must go on for the other one',
      });
    },
  },
  'second-lost-late-in-alarm': {
    watched: ['Nursery', 'Playroom'],
    async run(stage) {
      await stage.cameras.Nursery.kill();
      await expectWaking(stage, { name: 'first of two killed', how: 'power cut' });
      await sleep(200);
      await stage.cameras.Playroom.freeze(true);
      await sleep(150); // by now the alarm must sound for the second one
      await expectRinging(stage, 5, {
        name: 'a second camera lost late in an alarm that nobody has heard',
        how: 'it films no more frames from the 200th second of the alarm on, which ends 100 s later',
      });
    },
  },
};
