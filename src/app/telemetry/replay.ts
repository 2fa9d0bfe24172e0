// Records what the window shows, masked, for users who opted in, so that a problem report can point to the recording.
import { FULL_APP_VERSION, RECORDING_UPLOAD_BASE, TELEMETRY_APP_NAME, TELEMETRY_ENVIRONMENT } from '../config';
import { platformCore } from '../platform/platformCore';
import { preferences } from '../platform/preferences';
import { getTelemetryClient, pushTelemetryEvent, telemetryStarted } from '.';
import { filterReplayEvent } from './replayFilter';

const CHOICE = 'session_replay_opt_in';
const FLUSH_DELAY_MS = 10_000;
const FLUSH_SIZE = 64 * 1024;
const BUFFER_CAP = 1024 * 1024;
const TOKEN_RENEWAL_MS = 60_000;
/** Browsers refuse larger requests that outlive their page. */
const KEEP_ALIVE_SIZE = 60 * 1024;
const REQUEST_TIMEOUT_MS = 15_000;
const REFUSALS = new Set([401, 403, 413, 422, 429]);

export type ReplayTokenProvider = () => string | null | undefined;

interface Registration {
  record: boolean;
  token: string;
  expiresAt: number;
  maxSessionBytes: number;
  maxChunkBytes: number;
  bytesUsed?: number;
  nextSeq?: number;
}

export interface ReplayOptions {
  uploadBase?: string;
  preferences?: Pick<typeof preferences, 'get' | 'set'>;
  /** The telemetry session that a recording belongs to. */
  telemetrySession?: () => string | undefined;
  telemetryStarted?: () => Promise<unknown>;
  pushEvent?: typeof pushTelemetryEvent;
  loadRecorder?: () => Promise<{ startRecorder(emit: (event: unknown) => void): () => void }>;
  page?: Pick<Document, 'addEventListener' | 'visibilityState'>;
}

async function compress(text: string): Promise<ArrayBuffer> {
  return new Response(new Blob([text]).stream().pipeThrough(new CompressionStream('gzip'))).arrayBuffer();
}

export function createSessionReplay(options: ReplayOptions = {}) {
  const {
    uploadBase = RECORDING_UPLOAD_BASE,
    preferences: settings = preferences,
    telemetrySession = () => getTelemetryClient()?.api.getSession()?.id,
    telemetryStarted: started = telemetryStarted,
    pushEvent = pushTelemetryEvent,
    loadRecorder = () => import('./recorder'),
    page = globalThis.document,
  } = options;

  const replayState = {
    optedIn: false,
    getToken: undefined as ReplayTokenProvider | undefined,
    stopRecorder: undefined as (() => void) | undefined,
    sessionId: null as string | null,
    uploadToken: null as string | null,
    uploadTokenExp: 0,
    seq: 0,
    bytesSent: 0,
    maxSessionBytes: 0,
    maxChunkBytes: 256 * 1024,
    /** JSON texts, so that an event is written only once. */
    buffer: [] as string[],
    bufferBytes: 0,
    flushTimer: undefined as ReturnType<typeof setTimeout> | undefined,
    flushing: undefined as Promise<void> | undefined,
    pauses: new Set<string>(),
    declined: new Set<string>(),
    starting: undefined as Promise<void> | undefined,
    restarting: false,
    visibilityListener: undefined as (() => void) | undefined,
    signOuts: 0,
  };
  const state = replayState;

  const isSessionReplayAvailable = (): boolean => uploadBase !== '' && 'CompressionStream' in globalThis;
  const mayRecord = (): boolean =>
    isSessionReplayAvailable() && state.optedIn && state.getToken !== undefined && state.pauses.size === 0;

  function stopRecorder(): void {
    state.stopRecorder?.();
    state.stopRecorder = undefined;
  }

  function takeBuffer(): string[] {
    clearTimeout(state.flushTimer);
    state.flushTimer = undefined;
    const events = state.buffer;
    state.buffer = [];
    state.bufferBytes = 0;
    return events;
  }

  function giveUp(): void {
    if (state.sessionId) state.declined.add(state.sessionId);
    stopRecorder();
    takeBuffer();
  }

  async function registerReplaySession(id: string): Promise<boolean> {
    const { signOuts } = state;
    const accessToken = state.getToken?.();
    if (!accessToken) return false;
    const response = await fetch(`${uploadBase}/session`, {
      method: 'POST',
      headers: { Authorization: `Bearer ${accessToken}`, 'Content-Type': 'application/json' },
      body: JSON.stringify({
        sessionId: id,
        app: TELEMETRY_APP_NAME,
        version: FULL_APP_VERSION,
        platform: platformCore.getPlatform(),
        environment: TELEMETRY_ENVIRONMENT,
      }),
      signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
    });
    if (!response.ok) return false;
    const answer: Registration = await response.json();
    if (!answer.record) {
      state.declined.add(id);
      return false;
    }
    if (signOuts !== state.signOuts) return false; // the token is for a user who has left
    state.uploadToken = answer.token;
    state.uploadTokenExp = answer.expiresAt * 1000;
    state.maxSessionBytes = answer.maxSessionBytes;
    state.maxChunkBytes = answer.maxChunkBytes;
    state.bytesSent = answer.bytesUsed ?? 0;
    state.seq = Math.max(id === state.sessionId ? state.seq : 0, answer.nextSeq ?? 0);
    return true;
  }

  const sendChunk = (body: ArrayBuffer, keepAlive: boolean): Promise<Response> =>
    fetch(`${uploadBase}/chunk?seq=${state.seq}`, {
      method: 'POST',
      headers: { Authorization: `Replay ${state.uploadToken}`, 'Content-Type': 'application/octet-stream' },
      body,
      keepalive: keepAlive && body.byteLength < KEEP_ALIVE_SIZE,
      signal: AbortSignal.timeout(REQUEST_TIMEOUT_MS),
    });

  async function upload(sessionId: string, events: string[], keepAlive: boolean): Promise<void> {
    const isTokenFresh = state.uploadToken && state.uploadTokenExp - Date.now() > TOKEN_RENEWAL_MS;
    if (!isTokenFresh && !(await registerReplaySession(sessionId))) return giveUp();

    const chunk = await compress(`[${events.join()}]`);
    const size = chunk.byteLength;
    if (size > state.maxChunkBytes || state.bytesSent + size > state.maxSessionBytes) return giveUp();

    let response = await sendChunk(chunk, keepAlive);
    if (response.status === 401 && (await registerReplaySession(sessionId))) {
      response = await sendChunk(chunk, keepAlive);
    }
    if (response.ok) {
      state.seq += 1;
      state.bytesSent += size;
    } else if (REFUSALS.has(response.status)) giveUp();
  }

  function flushReplayBuffer(keepAlive = false): Promise<void> {
    if (state.flushing) return state.flushing;
    const { sessionId } = state;
    const events = takeBuffer();
    if (events.length === 0 || !sessionId) return Promise.resolve();
    state.flushing = upload(sessionId, events, keepAlive)
      .catch((error: Error) => console.debug('[Replay] upload failed:', error.message))
      .finally(() => {
        state.flushing = undefined;
        if (state.buffer.length > 0) startFlushTimer();
      });
    return state.flushing;
  }

  function startFlushTimer(): void {
    state.flushTimer ??= setTimeout(() => {
      state.flushTimer = undefined;
      void flushReplayBuffer();
    }, FLUSH_DELAY_MS);
  }

  /** Also sends what was recorded during an upload, so that nothing is left over for the next session or user. */
  async function flushAll(): Promise<void> {
    while (state.flushing || state.buffer.length > 0) await flushReplayBuffer();
  }

  function buffer(event: unknown): void {
    const filtered = filterReplayEvent(event);
    if (!filtered) return;
    const text = JSON.stringify(filtered);
    state.buffer.push(text);
    state.bufferBytes += text.length;
    if (state.bufferBytes > BUFFER_CAP) {
      console.debug('[Replay] buffer limit reached, stopping');
      giveUp();
    } else if (state.bufferBytes >= FLUSH_SIZE) void flushReplayBuffer();
    else startFlushTimer();
  }

  async function restart(): Promise<void> {
    state.restarting = true;
    try {
      stopRecorder();
      await flushAll();
    } catch (error) {
      console.debug('[Replay] could not restart:', error);
    } finally {
      state.restarting = false;
    }
    await startSessionReplay();
  }

  function onRecorded(event: unknown): void {
    if (state.restarting) return;
    if (telemetrySession() === state.sessionId) buffer(event);
    else void restart();
  }

  /** Follows the telemetry session with a registration of its own; false when it isn't recorded. */
  async function enterSession(id: string): Promise<boolean> {
    if (id === state.sessionId) return true;
    Object.assign(state, { sessionId: id, uploadToken: null, uploadTokenExp: 0, seq: 0, bytesSent: 0 });
    let isRegistered = false;
    try {
      isRegistered = await registerReplaySession(id);
    } finally {
      if (!isRegistered) state.sessionId = null; // so that a later start tries again
    }
    if (isRegistered) pushEvent('session_replay', { replay_session_id: id });
    return isRegistered;
  }

  function flushWhenHidden(): void {
    if (state.visibilityListener || !page) return;
    state.visibilityListener = () => {
      if (page.visibilityState === 'hidden') void flushReplayBuffer(true);
    };
    page.addEventListener('visibilitychange', state.visibilityListener);
    globalThis.addEventListener?.('pagehide', () => void flushReplayBuffer(true));
  }

  async function start(id: string): Promise<void> {
    try {
      await flushAll();
      if (!(await enterSession(id)) || !mayRecord()) return;
      const { startRecorder } = await loadRecorder();
      if (!mayRecord() || state.declined.has(id)) return;
      const stop = startRecorder(onRecorded);
      // The first events come during the start, and may already be more than the buffer holds.
      if (state.declined.has(id)) return stop();
      state.stopRecorder = stop;
      flushWhenHidden();
    } catch (error) {
      console.debug('[Replay] could not start:', error);
    }
  }

  async function startSessionReplay(): Promise<void> {
    if (state.starting) return state.starting;
    if (state.stopRecorder || !mayRecord()) return;
    const id = telemetrySession();
    if (!id || state.declined.has(id)) return;
    state.starting = start(id).finally(() => {
      state.starting = undefined;
    });
    return state.starting;
  }

  return {
    replayState,
    isSessionReplayAvailable,
    isSessionReplayOptedIn: (): boolean => state.optedIn,
    registerReplaySession,
    flushReplayBuffer,
    startSessionReplay,

    async initSessionReplay(): Promise<void> {
      if (!isSessionReplayAvailable()) return;
      try {
        state.optedIn = (await settings.get({ key: CHOICE })).value === 'true';
      } catch {
        state.optedIn = false;
      }
      // Not awaited: telemetry starts after the first page shows, and that page waits for this function.
      void started().then(startSessionReplay);
    },

    async setSessionReplayOptIn(value: boolean): Promise<void> {
      state.optedIn = value;
      if (!value) {
        stopRecorder();
        takeBuffer();
      }
      try {
        await settings.set({ key: CHOICE, value: String(value) });
      } catch (error) {
        console.debug('[Replay] could not save the choice:', error);
      }
      await startSessionReplay();
    },

    /** Gives the signed-in user's access token; called without one when the user signs out. */
    async setReplayTokenProvider(provider?: ReplayTokenProvider): Promise<void> {
      state.getToken = provider;
      if (provider) return startSessionReplay();
      state.signOuts += 1;
      stopRecorder();
      const { uploadToken } = state;
      await flushAll();
      if (uploadToken !== state.uploadToken) return; // the next user has one already
      state.uploadToken = null;
      state.uploadTokenExp = 0;
    },

    async pauseSessionReplay(reason: string): Promise<void> {
      state.pauses.add(reason);
      stopRecorder();
      await flushAll();
    },

    async resumeSessionReplay(reason: string): Promise<void> {
      state.pauses.delete(reason);
      await startSessionReplay();
    },

    /** The recording that a problem report may point to. */
    async replaySessionIdForReport(): Promise<string | null> {
      const { sessionId } = state;
      if (!sessionId || state.declined.has(sessionId)) return null;
      await flushReplayBuffer();
      const isStored = state.sessionId === sessionId && state.seq > 0 && !state.declined.has(sessionId);
      return isStored ? sessionId : null;
    },
  };
}

export const {
  isSessionReplayAvailable,
  isSessionReplayOptedIn,
  initSessionReplay,
  setSessionReplayOptIn,
  setReplayTokenProvider,
  pauseSessionReplay,
  resumeSessionReplay,
  replaySessionIdForReport,
} = createSessionReplay();
