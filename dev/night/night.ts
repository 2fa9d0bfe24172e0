// Runs trials and writes down what came of each. run.mjs starts one at a time, in a network of its own.
import { writeFile } from 'node:fs/promises';
import { test } from 'vitest';
import { Stage } from './stage';
import { trials } from './trials';

test.each(Object.entries(trials))('%s', async (name, trial) => {
  const stage = new Stage(name, trial);
  try {
    await stage.open();
    await trial.run(stage);
  } catch (error) {
    const how = String((error as Error).stack).slice(0, 600);
    await stage.report({ how, verdict: 'not measured' });
  }
  await stage.close();
  const { rows, events } = stage;
  await writeFile(`${process.env.NIGHT_RESULTS}/${name}.json`, JSON.stringify({ rows, events }, null, 1));
});
