// Whatever happens, in whatever order: a picture that stays away wakes the parent, and one that moves wakes nobody.
import { beforeEach, expect, test, vi } from 'vitest';
import {
  join,
  offer,
  pass,
  record,
  startWatching,
  stopClock,
  type WatchingWorld,
  watch,
} from '../../../../test/support/watching';

const NIGHTS = 40;
const NIGHT_S = 1_200;
/** The alarm's patience with some air. */
const PROMISE_S = 150;
/** A picture that moves for so long is back. */
const BACK_S = 3;

type Chance = () => number;

/** The same chances in every run. */
function chances(seed: number): Chance {
  let state = seed;
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
}

const stream = { getAudioTracks: () => [], getVideoTracks: () => [] } as unknown as MediaStream;

type Happening = (world: WatchingWorld, chance: Chance) => void;
const sideOf = (chance: Chance) => `side ${Math.floor(chance() * 3)}`;
const livePeers = ({ peers }: WatchingWorld, chance: Chance) =>
  peers.filter((peer) => !peer.destroyed && chance() < 0.5);
const sayAll = (world: WatchingWorld, message: object) => {
  for (const peer of world.peers.filter(({ connected }) => connected)) peer.say(message);
};

const happenings: Record<string, Happening> = {
  'the camera joins': (world, chance) => join(world, sideOf(chance)),
  'the camera leaves': (world, chance) => world.socket().receive('left', { socket: sideOf(chance), camera: 'nursery' }),
  'the camera offers': (world, chance) =>
    world.socket().receive('offer', { from: sideOf(chance), camera: 'nursery', data: offer(`${chance()}`) }),
  'connections stand': (world, chance) => {
    for (const peer of livePeers(world, chance).filter(({ connected, signals }) => !connected && signals.length)) {
      peer.happen('stream', stream);
      peer.connect();
    }
  },
  'connections fail': (world, chance) => {
    for (const peer of livePeers(world, chance)) peer.fail();
  },
  'connections end': (world, chance) => {
    for (const peer of livePeers(world, chance)) peer.close();
  },
  'the film stops or goes on': (world, chance) => {
    for (const peer of livePeers(world, chance)) peer.filming = !peer.filming;
  },
  'the socket is lost': (world, chance) => {
    const socket = world.socket();
    if (!socket.connected) return;
    socket.lose();
    setTimeout(() => socket.connect(), chance() * 30_000);
  },
  'credentials come and go': (world, chance) => {
    const areThere = chance() < 0.7;
    world.credentials = async () => {
      if (!areThere) throw new Error('The server is down');
      return { username: 'u', credential: 'c' };
    };
  },
};

const relayHappenings: Record<string, Happening> = {
  ...happenings,
  'the relay has lost the camera': (world) => sayAll(world, { type: 'source-reconnecting' }),
  'the relay has the camera back': (world) => sayAll(world, { type: 'source-restored' }),
};

beforeEach(stopClock);

test.each([
  ['phone', happenings],
  ['Wi-Fi camera', relayHappenings],
])(
  'in random nights with a %s',
  async (kind, possible) => {
    for (let night = 1; night <= NIGHTS; night += 1) {
      const chance = chances(night);
      const world = startWatching([record('nursery', { relayed: kind !== 'phone' })]);
      await watch(world);
      const past: string[] = [];
      const longestPause = chance() < 0.5 ? 10 : 3;
      let next = 0;
      let isHeardOf = false;
      let isLostByRelay = false;
      let movingFor = 0;
      /** Since the picture has gone. */
      let goneFor = 0;
      let hasSounded = false;

      const isMoving = async () => {
        const { measured } = world.monitor.cameraOf('nursery') ?? {};
        const count = async () => Number((await measured?.getStats())?.[0]?.framesDecoded ?? 0);
        const before = await count();
        return !isLostByRelay && (await count()) > before;
      };
      for (let second = 0; second < NIGHT_S; second += 1) {
        if (second >= next) {
          const names = Object.keys(possible);
          const name = names[Math.floor(chance() * names.length)] ?? '';
          past.push(`${second} s: ${name}`);
          const hasConnection = world.peers.some(({ connected }) => connected);
          possible[name]?.(world, chance);
          isHeardOf ||= /joins|offers/.test(name);
          if (name.startsWith('the relay') && hasConnection) isLostByRelay = name.includes('lost');
          next = second + chance() * longestPause;
        }
        await pass(1_000);
        movingFor = (await isMoving()) ? movingFor + 1 : 0;
        goneFor = movingFor >= BACK_S || !isHeardOf ? 0 : goneFor + 1;
        hasSounded = world.sounding || (hasSounded && goneFor > 0);
        const fault: string | false =
          (goneFor > PROMISE_S && !hasSounded && 'nobody is woken') ||
          (movingFor > 10 && world.sounding && 'the alarm sounds over a moving picture');
        if (fault) expect.fail(`Night ${night}: ${fault}\n${past.slice(-25).join('\n')}`);
      }
      world.monitor.dispose();
      vi.clearAllTimers();
    }
  },
  60_000,
);
