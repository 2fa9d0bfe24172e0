import { type Setting, type Stage, sleep } from '../stage';
import { expectWaking, type Waking } from '../verdicts';

/** Something that happens at night, and what the parent must or must not hear of it. */
export interface Trial extends Setting {
  run(stage: Stage): Promise<unknown>;
}

export type Trials = Record<string, Trial>;

type Measure = Omit<Waking, 'how' | 'name' | 'since'>;

/** The usual trial: the picture goes, and something has to happen in time. */
export function loss(
  how: string,
  lose: (stage: Stage) => unknown,
  { camera, from, patience, flickers, mayStay, ...setting }: Measure & Setting = {},
): Trial {
  return {
    ...setting,
    async run(stage) {
      const since = Date.now();
      await lose(stage);
      await expectWaking(stage, { how, since, camera, from, patience, flickers, mayStay });
    },
  };
}

/** Once more and once more, as long as the trial lasts. */
export async function repeat(everySeconds: number, act: () => unknown): Promise<never> {
  for (;;) {
    await act();
    await sleep(everySeconds);
  }
}
