// The way between camera and parent breaks.
import { findTurnServer } from '../../../scripts/setup.mjs';
import { startTurnServer } from '../../../test/stand-ins/turn-server';
import { changeAddress, refuseNewConnections } from '../network';
import { type Stage, sleep } from '../stage';
import { expectRinging, expectWaking } from '../verdicts';
import { loss, type Trials } from './trial';

/** Without any packet for some seconds, then with them for some, and so on. */
async function flap(stage: Stage, off: number, on: number): Promise<never> {
  // Never returns, so callers start it with `void`; awaiting it would keep the trial from ever
  // reaching its expectations.
  for (;;) {
    // Awaited, so that the time with packets begins when the cut is over. `flap(stage, 25, 5)`
    // leaves 5 s of every 30 s with a network.
    await stage.cutFor('all', off);
    await sleep(on);
  }
}

/**
 * Shared by the two halves of `turn-gone`: `before` starts the server and the loss closes it. It
 * has no value until that `before` has run.
 */
let turnServer: Awaited<ReturnType<typeof startTurnServer>>;

export const networkTrials: Trials = {
  'media-cut': loss("the parent's UDP packets are dropped, signaling lives", (stage) => stage.cut('media')),
  'signaling-cut': loss(
    "the parent's packets to and from signaling and API are dropped, media lives",
    (stage) => stage.cut('signaling'),
    { patience: 260 },
  ),
  'both-cut': {
    async run(stage) {
      await stage.cut('all');
      await expectWaking(stage, { how: "all packets of the parent's computer are dropped, its network card is down" });
      await stage.mend();
      // The network is whole again, and the alarm is still expected: mending must not hide from
      // the parent that there was a loss.
      await expectWaking(stage, { name: 'both-cut, mended after the alarm', how: 'the network works again' });
      await sleep(5);
      // Only written to the log. Whether it still sounds does not decide the trial.
      stage.log(`still sounding: ${stage.sound.isSounding}`);
    },
  },
  'signaling-back-media-not': {
    async run(stage) {
      await stage.cut('all');
      await expectWaking(stage, { name: 'all cut', how: 'all packets are dropped' });
      await sleep(5);
      // `cut('all')` also holds signaling back, so everything is mended first and the media alone
      // is cut again right after it.
      await stage.mend();
      await stage.cut('media');
      await expectRinging(stage, 150, {
        name: 'all cut, then signaling comes back and media does not',
        how: "the parent's UDP packets are still dropped when the rest works again, during the alarm",
      });
    },
  },
  'both-cut-60s': loss('all packets are dropped for 60 s', (stage) => void stage.cutFor('all', 60)),
  'network-every-30s': loss('30 s without any packet, 30 s with, and so on', (stage) => void flap(stage, 30, 30), {
    patience: 300,
  }),
  'network-25s-off-5s-on': loss('25 s without any packet, 5 s with, and so on', (stage) => void flap(stage, 25, 5), {
    patience: 300,
  }),
  'turn-gone': loss('the only way leads over a TURN server, which is killed', () => turnServer.close(), {
    args: [
      '--use-fake-device-for-media-stream',
      '--use-fake-ui-for-media-stream',
      '--webrtc-ip-handling-policy=disable_non_proxied_udp',
    ],
    // The credentials are set here, ahead of the loss, so that the connection is already built
    // over this server when it is closed.
    async before({ services }) {
      turnServer = await startTurnServer(findTurnServer() as string);
      // The browser flag above forbids UDP without a proxy, so the server has to be reached over
      // TCP. `turn:host:port` becomes `turn:host:port?transport=tcp`.
      const urls = turnServer.credentials.urls.map((url) => `${url}?transport=tcp`);
      // `urls` stands after the spread, so the changed list replaces the server's own.
      services.set({ turn: { ...turnServer.credentials, urls } });
    },
  }),
  'new-address': loss(
    'the computer moves to another Wi-Fi: a new address, and all sockets break',
    async (stage) => {
      // The address changes first, so that the sockets that open after the drop already start from
      // the new one.
      await changeAddress();
      stage.services.dropSockets({});
    },
    { mayStay: true },
  ),
  'new-address-unnoticed': loss('a new address, and only the media breaks', changeAddress),
  'no-new-connections': loss(
    'like a name server that is gone: the socket breaks, no new connection of any kind opens',
    async ({ services }) => {
      // Refusing comes first; otherwise the client could reconnect between the two steps and the
      // socket would not stay away.
      await refuseNewConnections();
      services.dropSockets({ mode: 'parent' });
    },
  ),
};
