import { appTrials } from './app';
import { cameraTrials } from './camera';
import { networkTrials } from './network';
import { nights } from './nights';
import { relayTrials } from './relay';
import { serviceTrials } from './services';
import { severalCamerasTrials } from './several';
import { soundTrials } from './sound';
import { startTrials } from './start';
import type { Trials } from './trial';

/** The longest ones begin, since several run at the same time. */
export const trials: Trials = {
  ...nights,
  ...severalCamerasTrials,
  ...cameraTrials,
  ...relayTrials,
  ...networkTrials,
  ...serviceTrials,
  ...appTrials,
  ...soundTrials,
  ...startTrials,
};
