// Whatever happens, in whatever order: a picture that stays away wakes the parent, and one that moves wakes nobody.
import { beforeEach, expect, test, vi } from 'vitest';
import type { FakePeer } from '../../../../test/stand-ins/fake-peer';
import {
  offer,
  pass,
  record,
  standStill,
  startWatching,
  stopClock,
  type WatchingWorld,
  watch,
} from '../../../../test/support/watching';
import type { VideoElement } from './tileVideo';

/** `NIGHTS=1-5000` in the environment takes more of them. */
const [FIRST = 1, LAST = FIRST] = (process.env.NIGHTS ?? '1-40').split('-').map(Number);
const NIGHT_S = 1_200;
/** The alarm's patience with some air. */
const PROMISE_S = 150;
/** A picture that moves for so long may be taken for back, and after a calm while nobody may be woken for it. */
const BACK_S = 3;
const CALM_S = 10;

type Chance = () => number;

/** The same chances in every run. */
function chances(seed: number): Chance {
  let state = seed;
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return state / 2 ** 32;
  };
}
const oneOf = <Item>(items: readonly Item[], chance: Chance) => items[Math.floor(chance() * items.length)] as Item;

/** What comes in two seconds. */
const FILMS = {
  usual: { frames: 30, bytes: 60_000 },
  dark: { frames: 2, bytes: 10_000 },
  /** Another app has the phone's camera. */
  taken: { frames: 2, bytes: 200 },
};

/** One of the sockets over which a camera can be reached: of its phone, or of a relay service. */
interface Side {
  socket: string;
  peers: FakePeer[];
  /** A relay service that has no new picture goes on with the last one. */
  source: 'fine' | 'searched for' | 'stuck';
  /** Says what is new only once, and its reports leave out whether the picture stalls. */
  isTerse: boolean;
  /** What the parent has heard of that. */
  heard?: Side['source'];
}

/** Once it is stuck, only another stream helps. */
class Video implements VideoElement {
  muted = false;
  volume = 1;
  onpause = null;
  onerror = null;
  videoWidth = 0;
  isStuck = false;
  #stream: MediaProvider | null = null;
  #frames = 0;

  get srcObject(): MediaProvider | null {
    return this.#stream;
  }
  set srcObject(stream: MediaProvider | null) {
    this.isStuck &&= stream === this.#stream;
    this.#stream = stream;
  }
  getVideoPlaybackQuality(): VideoPlaybackQuality {
    if (!this.isStuck) this.#frames += 1;
    return { totalVideoFrames: this.#frames } as VideoPlaybackQuality;
  }
  async play(): Promise<void> {}
}

/** A watched camera, and what is true of it. */
class Camera {
  readonly id: string;
  readonly sides = ['a', 'b', 'c'].map(
    (socket): Side => ({ socket, peers: [], source: 'fine', isTerse: socket === 'c' }),
  );
  readonly #world: WatchingWorld;
  readonly #offers = new Map<string, Side>();
  readonly #streams = new Map<unknown, { side: Side; peer: FakePeer }>();
  #film: keyof typeof FILMS = 'usual';
  readonly #video = new Video();

  #isHeardOf = false;
  #movingFor = 0;
  #goneFor = 0;
  #isRinging = false;
  #isTold = false;
  #hasMovedSinceTold = true;
  #fault: string | undefined;

  constructor(id: string, world: WatchingWorld) {
    this.id = id;
    this.#world = world;
  }

  async watch(): Promise<void> {
    this.#hasMovedSinceTold ||= this.peers.some(({ connected }) => connected); // the parent may believe so
    if (this.isWatched) return;
    for (const side of this.sides) if (side.isTerse) side.source = 'fine'; // or nobody could know
    await watch(this.#world, this.id);
    this.#world.monitor.cameraOf(this.id)?.video.attach(this.#video);
    [this.#isHeardOf, this.#isTold, this.#hasMovedSinceTold] = [false, false, true];
  }

  get socket() {
    const camera = this.#world.monitor.cameras[this.id];
    return this.#world.sockets.findLast(({ sent }) => sent[0]?.[1].camera === camera);
  }

  get peers(): FakePeer[] {
    return this.sides.flatMap(({ peers }) => peers).filter(({ destroyed }) => !destroyed);
  }

  get isWatched(): boolean {
    return this.#world.monitor.cameraOf(this.id) !== undefined;
  }

  get isCalm(): boolean {
    return this.#movingFor > CALM_S;
  }

  receive(name: 'joined' | 'left' | 'offer', side: Side, more: object = {}): void {
    this.#isHeardOf ||= name !== 'left';
    this.socket?.receive(name, { socket: side.socket, from: side.socket, camera: this.id, ...more });
  }

  offer(side: Side, sdp: string): void {
    this.#offers.set(sdp, side);
    this.receive('offer', side, { data: offer(sdp) });
  }

  /** Some of the offers lead to a connection. */
  connect(chance: Chance): void {
    for (const peer of this.#world.peers) {
      const side = peer.signals.map((signal) => signal.type === 'offer' && this.#offers.get(signal.sdp)).find(Boolean);
      if (!side || peer.connected || peer.destroyed || chance() < 0.5) continue;
      const stream = { getAudioTracks: () => [], getVideoTracks: () => [] } as unknown as MediaStream;
      this.#streams.set(stream, { side, peer });
      side.peers.push(peer);
      peer.film = FILMS[this.#film];
      peer.happen('stream', stream);
      peer.connect();
      if (!side.isTerse) side.heard = undefined; // each connection hears it anew
      this.tell(side);
    }
  }

  /** As when the browser loses the sound that belongs to the picture. */
  stick(): void {
    this.#video.isStuck = true;
  }

  use(film: keyof typeof FILMS): void {
    if (this.#film === 'dark' && film !== 'dark') this.#movingFor = 0; // its few frames may not have counted yet
    this.#film = film;
    for (const peer of this.peers) peer.film = FILMS[film];
  }

  /** A relay service says what is new, as soon as somebody hears it. */
  tell(side: Side): void {
    if (side.heard === side.source) return;
    if (side.heard === 'searched for') this.#say(side, { type: 'source-restored' });
    const sourceStalled = side.isTerse ? undefined : side.source === 'stuck';
    const news =
      side.source === 'searched for' ? { type: 'source-reconnecting' } : { type: 'link-quality', sourceStalled };
    if (this.#say(side, news)) side.heard = side.source;
  }

  /** Who searches has no picture to judge, and may say so or not. */
  report(side: Side, chance: Chance): void {
    const words = { fine: [false, undefined], 'searched for': [true, undefined], stuck: [true] }[side.source];
    const sourceStalled = side.isTerse ? undefined : oneOf(words, chance);
    if (side.heard === side.source) this.#say(side, { type: 'link-quality', sourceStalled });
  }

  become(source: Side['source'], side: Side): void {
    const isHeard = side.peers.some(({ connected }) => connected);
    if (side.isTerse && (source === 'stuck' || !isHeard)) return; // nobody could know
    side.source = source;
    this.tell(side);
  }

  /** Somebody ends the filming of one device. */
  stop(side: Side): void {
    const isFilmed = this.peers.some((peer) => peer.connected && !side.peers.includes(peer));
    this.#say(side, { type: 'stream-stopped' });
    if (isFilmed && !this.isWatched) this.#fault = 'the watching ends, and another device films on';
    for (const peer of side.peers) if (!peer.destroyed) peer.close();
    this.receive('left', side);
  }

  /** Answers what was wrong with the alarm in the last seconds. */
  judge(seconds: number, isRung: boolean, isNewAlarm: boolean): string | undefined {
    if (this.#fault) return this.#fault;
    if (!this.isWatched) {
      const isMissed = this.isCalm && !isRung;
      this.#movingFor = 0;
      return isMissed ? 'the end of the watching wakes nobody' : undefined;
    }
    const shown = this.#streams.get(this.#video.srcObject);
    const areSent = shown?.peer.connected && shown.peer.filming && this.#film !== 'taken';
    const hasFrames = areSent && !this.#video.isStuck;
    this.#movingFor = hasFrames && shown.side.source === 'fine' ? this.#movingFor + seconds : 0;
    this.#goneFor = this.#movingFor >= BACK_S || !this.#isHeardOf ? 0 : this.#goneFor + seconds;
    const isRepeated = isRung && isNewAlarm && this.#isTold && !this.#hasMovedSinceTold;
    // Only after a moment it can be known that new pictures don't show.
    this.#hasMovedSinceTold = areSent || (this.#hasMovedSinceTold && (!isRung || this.#isRinging));
    this.#isRinging = isRung || (this.#isRinging && this.#world.sounding && !this.isCalm);
    // In the dark it takes longer until a picture counts as back.
    const isBack = this.#movingFor >= (this.#film === 'dark' ? CALM_S : BACK_S);
    this.#isTold = this.#isRinging || (this.#isTold && !isBack);
    if (this.#goneFor > PROMISE_S && !this.#isTold) return 'nobody is woken';
    // A picture that has come back while the page hung is noticed a moment later.
    if (isRung && this.isCalm && seconds === 1) return 'the alarm sounds over a moving picture';
    return isRepeated ? 'the alarm sounds again for the same loss' : undefined;
  }

  #say(side: Side, message: object): boolean {
    const hearing = side.peers.filter(({ connected }) => connected);
    for (const peer of hearing) peer.say(message);
    return hearing.length > 0;
  }
}

type Happenings = Record<string, (camera: Camera, chance: Chance, world: WatchingWorld) => void>;

const happenings: Happenings = {
  joins: (camera, chance) => camera.receive('joined', oneOf(camera.sides, chance), { mode: 'baby' }),
  leaves: (camera, chance) => camera.receive('left', oneOf(camera.sides, chance)),
  offers: (camera, chance) => camera.offer(oneOf(camera.sides, chance), `${chance()}`),
  connects: (camera, chance) => camera.connect(chance),
  'is out of reach'(camera, chance) {
    for (const peer of camera.peers) if (chance() < 0.5) peer.fail();
  },
  'is stopped by hand': (camera, chance) => camera.stop(oneOf(camera.sides, chance)),
  'hangs up'(camera, chance) {
    for (const peer of camera.peers) if (chance() < 0.5) peer.close();
  },
  'stands still in the window alone': (camera) => camera.stick(),
  'stops filming or goes on'(camera, chance) {
    for (const peer of camera.peers) if (chance() < 0.5) peer.filming = !peer.filming;
  },
  'is watched without signaling'({ socket }, chance) {
    if (!socket?.connected) return;
    socket.lose();
    setTimeout(() => socket.connect(), chance() * 30_000);
  },
  'is watched while credentials come and go'(_camera, chance, world) {
    const areThere = chance() < 0.7;
    world.credentials = async () => {
      if (!areThere) throw new Error('The server is down');
      return { username: 'u', credential: 'c' };
    };
  },
};

const phoneHappenings: Happenings = {
  ...happenings,
  'films as usual': (camera) => camera.use('usual'),
  'films the dark': (camera) => camera.use('dark'),
  'is taken by another app': (camera) => camera.use('taken'),
};

const become =
  (source: Side['source']): Happenings[string] =>
  (camera, chance) =>
    camera.become(source, oneOf(camera.sides, chance));
const relayHappenings: Happenings = {
  ...happenings,
  'is fine behind a relay service': become('fine'),
  'is searched for by a relay service': become('searched for'),
  'is stuck behind a relay service': become('stuck'),
  'is reported of': (camera, chance) => {
    for (const side of camera.sides) camera.report(side, chance);
  },
};

/** Answers what was wrong with the alarm, and what had happened before. */
async function spend(night: number, ids: string[], possible: Happenings): Promise<string | undefined> {
  const chance = chances(night);
  const world = startWatching(ids.map((id) => record(id, { relayed: possible === relayHappenings })));
  const cameras = ids.map((id) => new Camera(id, world));
  for (const camera of cameras) await camera.watch();
  const past: string[] = [];
  const longestPause = oneOf([3, 10, 40], chance);
  let next = 0;
  let wasSounding = false;
  let found: string | undefined;

  for (let second = 0; second < NIGHT_S && !found; second += 1) {
    const begin = second;
    const note = (text: string) => past.push(`${begin} s: ${text}`);
    if (second >= next) {
      const [dice, camera] = [chance(), oneOf(cameras, chance)];
      next = second + chance() * longestPause;
      if (dice < 0.03) {
        const seconds = 20 + Math.floor(chance() * 30);
        note(`the page hangs for ${seconds} s`);
        standStill(seconds * 1_000);
        await pass(CALM_S * 1_000); // what was due comes first
        second += seconds + CALM_S;
      } else if (dice < (cameras.every(({ isWatched }) => isWatched) ? 0.04 : 0.3)) {
        note('the parent closes all alerts, and watches on');
        for (const alert of world.openAlerts()) alert.onClosed?.(true);
        for (const each of cameras) await each.watch();
      } else {
        const name = oneOf(Object.keys(possible), chance);
        note(`${camera.id} ${name}`);
        possible[name]?.(camera, chance, world);
      }
    }
    await pass(1_000);
    const rung = world.notified.splice(0);
    const isNewAlarm: boolean = world.sounding && !wasSounding;
    wasSounding = world.sounding;
    const judge = (camera: Camera): string | undefined =>
      camera.judge(second + 1 - begin, rung.includes(camera.id.toUpperCase()), isNewAlarm);
    const fault: string | false | undefined =
      cameras.map(judge).find(Boolean) ||
      (world.sounding && cameras.every(({ isCalm }) => isCalm) && 'the alarm goes on');
    if (fault) found = `${second} s: ${fault}\n${past.slice(-25).join('\n')}`;
  }
  world.monitor.dispose();
  vi.clearAllTimers();
  return found;
}

beforeEach(stopClock);

test.each<[string, string[], Happenings]>([
  ['a phone', ['nursery'], phoneHappenings],
  ['a Wi-Fi camera', ['nursery'], relayHappenings],
  ['two phones', ['nursery', 'crib'], phoneHappenings],
  ['two Wi-Fi cameras', ['nursery', 'crib'], relayHappenings],
])(
  'in random nights with %s',
  async (_cameras, ids, possible) => {
    const faults: string[] = [];
    for (let night = FIRST; night <= LAST; night += 1) {
      const fault = await spend(night, ids, possible);
      if (fault) faults.push(`Night ${night}, ${fault}`);
    }
    expect(faults.length, faults.slice(0, 5).join('\n\n')).toBe(0);
  },
  (LAST - FIRST + 1) * 1_500,
);
