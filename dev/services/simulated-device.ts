// How a simulated camera answers its viewers: like the relay service that passes a Wi-Fi camera on, or like a phone.

import type { ViewerEvent } from './simulated-camera-page';
import { TalkRecording } from './talk-recording';

const REPORT_MS = 5_000;

interface Message {
  type: string;
  camera?: string;
  [field: string]: unknown;
}

/** A message as it came from a viewer. */
export interface Heard {
  viewer: string;
  /** In milliseconds. */
  at: number;
  message: Message;
}

type State = Record<string, unknown>;

const soundState: State = {
  sounds: [
    ...['white-noise', 'pink-noise', 'brown-noise', 'rain', 'ocean', 'heartbeat', 'shush'],
    ...['brahms-lullaby', 'twinkle-twinkle', 'hush-little-baby', 'au-clair-de-la-lune'],
  ],
  sound: null,
  volume: 0.5,
  endsAt: null,
  timerMinutes: null,
  lastSound: null,
  instruments: ['music-box', 'organ', 'harpsichord', 'harp', 'bells', 'marimba', 'xylophone', 'piano'],
  instrument: 'music-box',
};

/** What each kind tells a new viewer, in this order, and again whenever it changes. */
const wifiCamera: Record<string, State> = {
  capabilities: { ptz: { zoom: true }, speaker: 'onvif', sound: true, soundHost: true },
  'sound-state': soundState,
  'link-quality': { network: 'ethernet', sourceLossPct: 0, sourceJitterMs: 2, sourceStalled: false },
};
const phone: Record<string, State> = {
  'screen-state': { dark: false, light: null, endsAt: null, colors: ['red', 'warm', 'white'] },
  'camera-settings-state': {
    front: false,
    sides: ['back', 'front'],
    torch: false,
    mode: 'lowLight',
    modes: ['lowLight', 'depth'],
    style: 'color',
    styles: ['color', 'gray'],
  },
  'sound-state': soundState,
  'link-quality': { network: 'wifi', wifiRssi: -52, wifiLevel: 4 },
};

export function createDevice({
  camera,
  isPhone,
  send,
}: {
  camera: string;
  isPhone: boolean;
  /** To one viewer, or to all. */
  send(message: Message, viewer?: string): void;
}) {
  const states = structuredClone(isPhone ? phone : wifiCamera);
  const viewers = new Set<string>();
  const heard: Heard[] = [];
  const ptz: Heard[] = [];
  const sounds: Heard[] = [];
  const talk: TalkRecording[] = [];
  const strayFrames: Uint8Array[] = [];
  const endings = new Map<string, NodeJS.Timeout>();
  let talkAnswer: 'talking' | 'busy' | 'unsupported' | 'failed' | 'silent' = 'talking';
  let ptzRefused = false;

  const say = (type: string, fields: object = {}, viewer?: string) => send({ type, camera, ...fields }, viewer);
  function change(type: string, changes: State) {
    const state = Object.assign(states[type] ?? {}, changes);
    say(type, state);
  }
  /** Lets a light or a sound end by itself, unless another takes its place. */
  function changeUntil(type: string, changes: State, endsAt: number | null, ending: State) {
    clearTimeout(endings.get(type));
    const end = () => change(type, { ...ending, endsAt: null });
    if (endsAt) endings.set(type, setTimeout(end, endsAt - Date.now()));
    change(type, { ...changes, endsAt });
  }
  const report = setInterval(() => say('link-quality', states['link-quality']), REPORT_MS);

  const recordingOf = (viewer: string) => talk.find((recording) => recording.open && recording.viewer === viewer);
  function endTalk(viewer: string) {
    const recording = recordingOf(viewer);
    if (recording) recording.open = false;
  }

  type Answers = Record<string, (message: Message, viewer: string) => void>;
  const common: Answers = {
    'sound-play'({ sound, volume, timerMinutes, instrument = states['sound-state']?.instrument }) {
      const endsAt = typeof timerMinutes === 'number' ? Date.now() + timerMinutes * 60_000 : null;
      const changes = { sound, volume, timerMinutes, instrument, lastSound: sound };
      changeUntil('sound-state', changes, endsAt, { sound: null });
    },
    'sound-stop': () => changeUntil('sound-state', { sound: null }, null, {}),
    'sound-volume': ({ volume }) => change('sound-state', { volume }),
  };
  const answers: Answers = isPhone
    ? {
        ...common,
        'toggle-camera': () => change('camera-settings-state', { front: !states['camera-settings-state']?.front }),
        'camera-settings': ({ type, camera: _, ...settings }) => change('camera-settings-state', settings),
        'screen-light'({ on, color, seconds }) {
          const endsAt = on ? Date.now() + Number(seconds) * 1_000 : null;
          changeUntil('screen-state', { light: on ? color : null }, endsAt, { light: null });
        },
      }
    : {
        ...common,
        talk({ action }, viewer) {
          endTalk(viewer);
          if (action !== 'start') return;
          if (talkAnswer === 'talking') talk.push(new TalkRecording(viewer));
          if (talkAnswer !== 'silent') say('talk-state', { state: talkAnswer }, viewer);
        },
        ptz({ action }, viewer) {
          if (ptzRefused && action === 'move') say('ptz-error', {}, viewer);
        },
      };

  return {
    /** The socket ids of those who are connected. */
    viewers: () => [...viewers],
    /** All messages of the viewers, and those that move the camera or play sounds by themselves. */
    heard,
    ptz,
    sounds,
    /** One recording for each time that a viewer was allowed to talk. */
    talk,
    /** Talk frames that came while their viewer was not. */
    strayFrames,

    hear(event: ViewerEvent): void {
      const { viewer, at } = event;
      if (event.kind === 'connected') {
        viewers.add(viewer);
        for (const [type, state] of Object.entries(states)) say(type, state, viewer);
      } else if (event.kind === 'closed') {
        viewers.delete(viewer);
        endTalk(viewer);
      } else if (event.kind === 'frame') {
        const bytes = Uint8Array.from(event.bytes);
        const recording = recordingOf(viewer);
        if (recording) recording.frames.push({ at, bytes });
        else strayFrames.push(bytes);
      } else {
        const message: Message = JSON.parse(event.text);
        const entry = { viewer, at, message };
        heard.push(entry);
        if (message.type === 'ptz') ptz.push(entry);
        if (message.type.startsWith('sound-')) sounds.push(entry);
        if ((message.camera ?? camera) === camera) answers[message.type]?.(message, viewer);
      }
    },

    /** What the next viewers hear who want to talk. */
    setTalkAnswer(answer: typeof talkAnswer): void {
      talkAnswer = answer;
    },
    /** Ends the talk of all viewers, as when the camera's speaker fails. */
    endTalk(reason?: string): void {
      for (const { viewer } of talk.filter(({ open }) => open)) {
        endTalk(viewer);
        say('talk-state', { state: 'idle', reason }, viewer);
      }
    },
    /** What a phone says when somebody stops it by hand, before it closes. */
    streamStopped: () => say('stream-stopped'),
    refusePtz(on: boolean): void {
      ptzRefused = on;
    },
    /** An undefined field is one that the camera lacks. */
    capabilities: (changes: State) => change('capabilities', changes),
    /** The relay service has lost the camera itself; its reports say so, too, until it is back. */
    sourceReconnecting(): void {
      Object.assign(states['link-quality'] ?? {}, { sourceStalled: true });
      say('source-reconnecting');
    },
    sourceRestored(): void {
      Object.assign(states['link-quality'] ?? {}, { sourceStalled: false });
      say('source-restored');
    },
    /** What its reports say from now on, whatever it sends; without an answer they leave it out. */
    sourceStalled: (on?: boolean) => change('link-quality', { sourceStalled: on }),

    stop(): void {
      clearInterval(report);
      for (const ending of endings.values()) clearTimeout(ending);
      for (const viewer of viewers) endTalk(viewer);
      viewers.clear();
    },
  };
}
