// The service behind the cameras fails, refuses, or is silent.
import { REFRESH, REFUSED } from '../../services';
import { CAMERAS, sleep } from '../stage';
import { expectWaking } from '../verdicts';
import { loss, type Trials } from './trial';

export const serviceTrials: Trials = {
  'thrown-out': loss('signaling ends this viewer with viewer-limit', ({ services }) =>
    services.sendSocketError('viewer-limit', { mode: 'parent' }),
  ),
  'camera-deleted': loss('another device deletes the camera from the account', async ({ services }) => {
    const url = `${services.addresses.apiBase}/account/a1/camera/${CAMERAS.Nursery}`;
    const headers = { Authorization: `Bearer ${await services.issueToken()}` };
    const { ok, status } = await fetch(url, { method: 'DELETE', headers });
    if (!ok) throw new Error(`The camera was not deleted: ${status}`);
  }),
  'token-cannot-be-renewed': loss(
    'the access token ends after 200 s, and the identity provider answers 503 to every renewal',
    ({ services }) => services.fail(REFRESH, { status: 503 }),
    { switches: { accessTokenSeconds: 200 }, patience: 460, mayStay: true },
  ),
  'token-renewal-hangs': loss(
    'the same, and the provider never answers',
    ({ services }) => services.fail(REFRESH, { end: 'silent' }),
    { switches: { accessTokenSeconds: 200 }, patience: 460, mayStay: true },
  ),
  'token-refused': loss('signaling says token-expired, the provider refuses the renewal for good', ({ services }) => {
    services.fail(REFRESH, REFUSED);
    services.sendSocketError('token-expired', { mode: 'parent' });
  }),
  'lost-during-renewal': {
    switches: { accessTokenSeconds: 170 },
    async run(stage) {
      const { services } = stage;
      services.fail(REFRESH, { delay: 14_000 });
      const renewals = () => services.log.filter(({ name }) => name === REFRESH).length;
      const before = renewals();
      while (renewals() === before) await sleep(0.2);
      stage.signalCameras('SIGSTOP');
      const how = 'the camera stops (SIGSTOP) while the sign-in is being renewed, which takes 14 s; renewed every 50 s';
      await expectWaking(stage, { how, patience: 300 });
    },
  },
  'services-down': {
    async run(stage) {
      const { services } = stage;
      services.set({ refuseSockets: 'out of order' });
      services.fail('*', { status: 503 });
      services.dropSockets({});
      services.dropSockets({ mode: 'account' });
      await expectWaking(stage, { how: 'API, provider and signaling answer with errors; all sockets break' });
      await sleep(20);
      services.fail('*', null);
      services.set({ refuseSockets: null });
      await expectWaking(stage, { name: 'services-down: back again', how: 'they work again 20 s later' });
    },
  },
  'services-hang': {
    async run(stage) {
      const { services } = stage;
      services.fail('*', { end: 'silent' });
      services.dropSockets({ mode: 'parent' });
      await expectWaking(stage, { how: 'API and provider take requests and never answer; the socket breaks once' });
      services.fail('*', null);
      await expectWaking(stage, { name: 'services-hang: back again', how: 'they work again' });
    },
  },
  'update-required': {
    async run(stage) {
      stage.services.set({ updateRequired: true });
      stage.services.dropSockets({ mode: 'parent' });
      await expectWaking(stage, { how: 'the service declares this version too old at night; the socket breaks' });
      if (!stage.sound.isSounding) return;
      const button = stage.page.locator('.dialog.modal-in').getByText('OK', { exact: true }).first();
      const isReachable = await button.click({ timeout: 5_000 }).then(
        () => true,
        () => false,
      );
      await stage.report({
        name: 'update-required: the alarm can be ended',
        how: 'its alert lies above the update screen',
        verdict: isReachable ? 'kept' : 'BROKEN',
      });
    },
  },
};
