// The signaling server: brings the camera side and the viewers of each camera together and passes their signals on.

import type { Server as HttpServer } from 'node:http';
import { Server, type Socket } from 'socket.io';
import type { User } from './family';
import { isKnownOrigin } from './http';
import type { Target, World } from './world';

/**
 * Each name gets a listener on every accepted socket; anything not listed here is neither recorded
 * nor passed on.
 */
const SIGNALS = ['offer', 'answer', 'candidate', 'renegotiate', 'transceiverRequest'];
const VIEWER_LIMIT = 4;

/**
 * 'account' is left out because it targets sockets that follow an account, not those in a camera's
 * room.
 */
type Mode = Exclude<NonNullable<Target['mode']>, 'account'>;

/** One socket in the room of one camera. */
interface Place {
  socket: Socket;
  mode: Mode;
  camera: string;
  /**
   * Kept from the time of registration, because #evict needs it when the camera is no longer there
   * to ask.
   */
  account: string;
  user: User;
}

/**
 * Comes from the client, so any part may be absent; #problemOf checks it before #register relies
 * on it.
 */
interface Registration {
  mode?: Mode;
  camera?: { id?: string } | null;
}

/**
 * A code without a text here, such as 'token-expired', is sent with the code itself as its
 * message.
 */
const messages: Record<string, string> = {
  'invalid-settings': 'The registration names no camera or no mode',
  'camera-deleted': 'The camera was deleted',
  'account-deleted': 'The account was deleted',
  forbidden: 'No access to this camera',
  'access-revoked': 'The access to this camera ended',
  'viewer-limit': 'The camera has enough viewers',
};

/**
 * Keeps the camera rooms as a plain list of places: those with the same camera id form a room, and
 * one socket may have places in several. Rooms of socket.io serve the account sockets instead,
 * named by user id. Messages from clients add places and pass signals, while news from the world
 * ends places, closes sockets or tells accounts.
 */
export class Signaling {
  readonly #world: World;
  readonly #server: Server;
  #places: Place[] = [];
  /**
   * Departures that wait, in order, until holdLeft is switched off.
   */
  #heldBack: (() => void)[] = [];

  constructor(server: HttpServer, world: World, verify: (token: string) => Promise<User | undefined>) {
    this.#world = world;
    this.#server = new Server(server, {
      transports: ['websocket'],
      serveClient: false,
      // Turns a request away before there is any socket, so the client gets no error code of ours.
      allowRequest: (request, answer) => answer(null, isKnownOrigin(request.headers.origin)),
      maxHttpBufferSize: 16 * 1024 * 1024, // 'register' carries the whole record with its picture
    });
    // Runs before 'connection'. An unknown user isn't stopped here but in #connected; only the
    // switches refuse the handshake.
    this.#server.use(async (socket, next) => {
      socket.data.user = await verify(String(socket.handshake.auth.token));
      next(this.#refusal());
    });
    this.#server.on('connection', (socket) => this.#connected(socket));

    world.news.on('cameras', (users) => {
      this.#evict();
      this.#tell(users, 'account:refresh-cameras');
    });
    world.news.on('presence', (users) => this.#tell(users, 'camera:presence'));
    world.news.on('banner', (version) => this.#tell(undefined, 'maintenance:banner', { version }));
    world.news.on('sockets', (error, target) => {
      const sockets = target.mode === 'account' ? this.#followers() : this.#find(target).map(({ socket }) => socket);
      for (const socket of sockets) {
        if (error) this.#refuse(socket, error);
        else socket.conn.close(); // as a lost network does; the clients come back
      }
    });
    world.news.on('switches', () => {
      // This news comes with other switches too, so held departures go out only once holdLeft is
      // off. The splice empties the list first, so each is sent once.
      if (world.switches.holdLeft) return;
      for (const send of this.#heldBack.splice(0)) send();
    });
  }

  async close(): Promise<void> {
    await this.#server.close();
  }

  #find(target: Target): Place[] {
    // A field missing from the target is compared with the place's own value and so matches: {}
    // finds all places, { mode: 'baby' } the camera sides of all rooms.
    return this.#places.filter(
      ({ camera, mode }) => camera === (target.camera ?? camera) && mode === (target.mode ?? mode),
    );
  }

  /** The sockets that follow their account and stream nothing. */
  #followers(): Socket[] {
    return [...this.#server.sockets.sockets.values()].filter((socket) => socket.rooms.has(socket.data.user?.userid));
  }

  #refusal(): Error | undefined {
    const { refuseSockets, updateRequired, updateUrl } = this.#world.switches;
    // A required update takes precedence over refuseSockets. Socket.io hands the error's `data` to
    // the client along with its message.
    if (!updateRequired) return refuseSockets ? new Error(refuseSockets) : undefined;
    return Object.assign(new Error('upgrade-required'), { data: { error: 'upgrade-required', updateUrl } });
  }

  #connected(socket: Socket): void {
    const user: User | undefined = socket.data.user;
    const note = (name: string, body: unknown) =>
      this.#world.record({ service: 'signaling', name, userid: user?.userid, socket: socket.id, body });
    // The token is split off so that the log gets only the other fields, such as the app's
    // version.
    const { token, ...app } = socket.handshake.auth;
    note('connect', app);
    // A refused handshake would end the client's tries; after a disconnect it fetches a new token and returns.
    if (!user) {
      this.#refuse(socket, 'token-expired');
      return;
    }

    socket.on('account-member-joined', (body: unknown) => {
      note('account-member-joined', body);
      // The room is that of the verified user; the body is only recorded.
      socket.join(user.userid);
    });
    socket.on('register', (body?: Registration | null) => {
      note('register', body);
      this.#register(socket, user, body ?? {});
    });
    for (const name of SIGNALS) {
      socket.on(name, (body?: { to?: string; camera?: string; data?: unknown }) => {
        note(name, body);
        this.#pass(socket, name, body);
      });
    }
    socket.on('disconnect', (reason) => {
      note('disconnect', reason);
      // One socket can have several places, and each room has to hear of its departure.
      for (const place of this.#places.filter((item) => item.socket === socket)) this.#leave(place);
    });
  }

  #register(socket: Socket, user: User, body: Registration): void {
    const problem = this.#problemOf(socket, user, body);
    if (problem) {
      this.#refuse(socket, problem);
      return;
    }
    const { mode, camera } = body as { mode: Mode; camera: { id: string } };
    const { id } = camera;
    // The registration is lost without an answer: the client gets neither a place nor an error.
    if (this.#world.switches.lostSignals[id] === 'register') return;
    // Registering again for the same camera replaces the old place, without a 'left' for the
    // others. They get a new 'joined'.
    this.#places = this.#places.filter((place) => place.socket !== socket || place.camera !== id);
    const others = this.#find({ camera: id, mode: mode === 'baby' ? 'parent' : 'baby' });
    // Taken from the family's data, not from the account that the client names.
    const account = this.#world.family.cameras.get(id)?.account ?? '';
    this.#places.push({ socket, mode, camera: id, account, user });
    // Once for each pair, because the camera side makes a new connection every time.
    for (const other of others) {
      other.socket.emit('joined', { socket: socket.id, camera: id, mode });
      socket.emit('joined', { socket: other.socket.id, camera: id, mode: other.mode });
    }
  }

  /** The error code that answers a registration, if it cannot be accepted. */
  #problemOf(socket: Socket, user: User, { mode, camera: record }: Registration): string | undefined {
    const id = record?.id;
    const { family, switches } = this.#world;
    // The order of these checks decides which code wins, and the family can be asked about rights
    // only once the camera is known to exist.
    if (switches.refuseRegister) return switches.refuseRegister;
    if ((mode !== 'baby' && mode !== 'parent') || !id) return 'invalid-settings';
    const camera = family.cameras.get(id);
    if (!camera) return 'camera-deleted';
    if (!family.mayWatch(user, camera)) return 'forbidden';
    // The socket's own place doesn't count, so one of four viewers can register again: 3 others
    // are below the limit of 4.
    const viewers = this.#find({ camera: id, mode: 'parent' }).filter((place) => place.socket !== socket);
    return mode === 'parent' && viewers.length >= VIEWER_LIMIT ? 'viewer-limit' : undefined;
  }

  #pass(from: Socket, name: string, body?: { to?: string; camera?: string; data?: unknown }): void {
    const room = this.#find({ camera: body?.camera });
    const to = room.find(({ socket }) => socket.id === body?.to);
    // Without a camera, #find returns the places of all rooms, so that case needs its own check.
    // Sender and receiver must both be in the named room; otherwise the signal is dropped without
    // an answer.
    if (!body?.camera || !to || !room.some(({ socket }) => socket === from)) return;
    const { blackHole, lostSignals } = this.#world.switches;
    if (lostSignals[body.camera] === name) return;
    const data = blackHole ? misdirect(body.data) : body.data;
    to.socket.emit(name, { from: from.id, camera: body.camera, data });
  }

  #leave(place: Place): void {
    // The place goes at once even if the message is held back, so it no longer counts towards the
    // viewer limit.
    this.#places = this.#places.filter((item) => item !== place);
    // With the camera in it, viewers take the message for the end of the video.
    const message = { socket: place.socket.id, ...(place.mode === 'baby' && { camera: place.camera }) };
    // The room is looked up when this runs, so a held-back message reaches those who are there by
    // then.
    const send = () => {
      for (const { socket } of this.#find({ camera: place.camera })) socket.emit('left', message);
    };
    if (this.#world.switches.holdLeft) this.#heldBack.push(send);
    else send();
  }

  #refuse(socket: Socket, code: string): void {
    // Has to precede the disconnect, after which nothing reaches the client. The disconnect then
    // clears the socket's places through #leave.
    socket.emit('error', { code, message: messages[code] ?? code });
    socket.disconnect();
  }

  /** Ends the streams of those who lost their camera. */
  #evict(): void {
    const { family } = this.#world;
    // Each refusal changes #places during the loop, hence the copy. A missing account is checked
    // first, as the wider reason.
    for (const { socket, camera: id, account, user } of [...this.#places]) {
      const camera = family.cameras.get(id);
      if (!family.accounts.has(account)) this.#refuse(socket, 'account-deleted');
      else if (!camera) this.#refuse(socket, 'camera-deleted');
      else if (!family.mayWatch(user, camera)) this.#refuse(socket, 'access-revoked');
    }
  }

  /** Sends to the account sockets of these users, or of all. */
  #tell(users: Set<string> | undefined, name: string, ...body: unknown[]): void {
    // Undefined means every user, while an empty set means nobody. Only sockets that sent
    // 'account-member-joined' are in these rooms.
    for (const userid of users ?? this.#world.family.users.keys()) this.#server.to(userid).emit(name, ...body);
  }
}

/** Points every network candidate, also those inside session descriptions, to a port where nobody answers. */
function misdirect(data: unknown): unknown {
  // Undefined has no JSON text, so it becomes null and arrives as null.
  const text = JSON.stringify(data ?? null);
  // Working on the JSON text reaches candidates at any depth. In 'candidate:1 1 udp 2113937151
  // abc.local 54321 typ host', the group keeps everything up to 2113937151, and only the address
  // and port after it are replaced.
  return JSON.parse(text.replace(/(candidate:\S+ \d+ \S+ \d+) \S+ \d+ typ/g, '$1 127.0.0.1 65000 typ'));
}
