import { afterAll, beforeAll, expect, test } from 'vitest';
import { openModulePage } from './support/module-page';

let modules: Awaited<ReturnType<typeof openModulePage>>;
beforeAll(async () => {
  modules = await openModulePage();
});
afterAll(() => modules?.close());

test('the microphone becomes frames of 20 ms while they are wanted', async () => {
  const talk = await modules.page.evaluate(async () => (await windowModules.talk()).capture());
  expect(talk).toMatchObject({ unwanted: 0, late: 0, lengths: [160], microphone: ['live'] });
  expect(talk.seconds).toBeGreaterThan(1.8);
  expect(talk.codes).toBeGreaterThan(1);
});

test('a capture that cannot start leaves nothing open', async () => {
  expect(await modules.page.evaluate(async () => (await windowModules.talk()).fail())).toBe(true);
});
