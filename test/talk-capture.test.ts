import { afterAll, beforeAll, expect, test } from 'vitest';
import { openBench } from './support/bench';

let bench: Awaited<ReturnType<typeof openBench>>;
beforeAll(async () => {
  bench = await openBench();
});
afterAll(() => bench?.close());

test('the microphone becomes frames of 20 ms while they are wanted', async () => {
  const talk = await bench.page.evaluate(async () => (await dormeloBench.talk()).capture());
  expect(talk).toMatchObject({ unwanted: 0, late: 0, lengths: [160], microphone: ['live'] });
  expect(talk.seconds).toBeGreaterThan(1.8);
  expect(talk.codes).toBeGreaterThan(1);
});

test('a capture that cannot start leaves nothing open', async () => {
  expect(await bench.page.evaluate(async () => (await dormeloBench.talk()).fail())).toBe(true);
});
