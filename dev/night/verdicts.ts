// Whether the promise was kept: whatever takes a moving picture away, in time it is back by itself or the alarm sounds.
import { inSeconds, type Name, type Stage, sleep } from './stage';

const LIMIT_S = 150;
/** A picture that stands for so long is lost. */
const GAP_MS = 3_000;
/** It is back when it was seen to move so often within ten seconds. */
const STEADY = { moves: 5, ms: 10_000 };

export interface Waking {
  how: string;
  name?: string;
  /** Of this camera; by default the first watched one. */
  camera?: Name;
  since?: number;
  /** From when on the loss counts: the last new frame, or `since` for one that leaves the number of frames alone. */
  from?: 'last frame' | 'since';
  /** How long to wait, in seconds. */
  patience?: number;
  /** A picture that comes back for a moment is none. */
  flickers?: boolean;
  /** The app may bring the picture through without a pause. */
  mayStay?: boolean;
}

/** Finds the first pause of a picture, which may have begun before, and when it moved steadily again. */
function findLoss(moves: number[], since: number): { lostAt?: number; backAt?: number } {
  const times = [moves.findLast((at) => at <= since) ?? since, ...moves.filter((at) => at > since)];
  const last = times.findIndex((at, index) => (times[index + 1] ?? Date.now()) - at > GAP_MS);
  if (last < 0) return {};
  const later = times.slice(last + 1);
  const isSteady = (start: number) =>
    later.filter((at) => at >= start && at < start + STEADY.ms).length >= STEADY.moves;
  return { lostAt: Math.max(since, times[last] as number), backAt: later.find(isSteady) };
}

/** Waits for the first beep or the picture, whatever comes first. */
export async function expectWaking(stage: Stage, options: Waking): Promise<void> {
  const { how, name, since = Date.now(), from = 'last frame', patience = 200, flickers = false, mayStay } = options;
  const { camera = stage.setting.watched?.[0] ?? 'Nursery' } = options;
  const look = () => {
    const found = from === 'since' ? { lostAt: since } : findLoss(stage.moved[camera] ?? [], since);
    const soundAt = stage.sound.alarms.find((alarm) => alarm.from > since)?.from;
    return { ...found, soundAt };
  };
  const isOver = ({ backAt, soundAt }: ReturnType<typeof look>) => soundAt || (backAt && !flickers);
  while (!isOver(look()) && Date.now() < since + patience * 1_000) await sleep(0.25);
  if (!look().lostAt) await sleep(GAP_MS / 1_000); // the loss may have rung at once

  const { lostAt, backAt, soundAt } = look();
  const start = lostAt ?? since;
  const sound = soundAt && inSeconds(soundAt - start);
  if (!lostAt) {
    const verdict = soundAt ? 'FALSE ALARM' : mayStay ? 'calm' : 'not measured';
    return stage.report({ name, how, sound, verdict, note: 'the picture was never lost' });
  }
  const back = backAt && !flickers ? inSeconds(backAt - start) : undefined;
  const isKept = Math.min(sound ?? Number.POSITIVE_INFINITY, back ?? Number.POSITIVE_INFINITY) <= LIMIT_S;
  const note = isKept ? undefined : `watched for ${inSeconds(Date.now() - start)} s`;
  await stage.report({ name, how, back, sound, verdict: isKept ? 'kept' : 'BROKEN', note });
}

/** The parent comes, closes all alerts and sleeps on. */
export async function acknowledge(stage: Stage): Promise<void> {
  await stage.happens('Come back');
  await stage.parent.closeAll();
  await stage.happens('Walk away');
  await sleep(5);
  if (!stage.sound.isSounding) return;
  await stage.report({ name: 'acknowledged', how: 'all alerts are closed', verdict: 'BROKEN', note: 'it sounds on' });
}

/** The alarm sounds now, and must go on until the parent acts. */
export async function expectRinging(stage: Stage, seconds: number, { name, how }: { name: string; how: string }) {
  const end = Date.now() + seconds * 1_000;
  while (stage.sound.isSounding && Date.now() < end) await sleep(0.5);
  if (stage.sound.isSounding) return stage.report({ name, how, verdict: 'kept' });
  const { from = 0, to = 0 } = stage.sound.alarms.at(-1) ?? {};
  await stage.report({ name, how, verdict: 'BROKEN', note: `silent after ${inSeconds(to - from)} s of alarm` });
}

interface Calm {
  how: string;
  name?: string;
  since?: number;
  /** Those that the parent could see. */
  shown?: Name[];
}

/** Nobody may be woken from `since` on, and all pictures move in the end. */
export async function expectCalm(
  stage: Stage,
  seconds: number,
  { how, name, since = Date.now(), shown = Object.keys(stage.moved) as Name[] }: Calm,
): Promise<void> {
  await sleep(seconds);
  const alarms = stage.sound.alarms.filter(({ from }) => from > since);
  const gone = shown.filter((camera) => !stage.moves(camera));
  if (alarms[0]) {
    const sound = inSeconds(alarms[0].from - since);
    await stage.report({ name, how, sound, verdict: 'FALSE ALARM', note: `${alarms.length} alarms in ${seconds} s` });
  } else if (gone.length) {
    await stage.report({ name, how, verdict: 'BROKEN', note: `calm, but in the end no picture of ${gone.join(', ')}` });
  } else await stage.report({ name, how, verdict: 'calm', note: `for ${seconds} s` });
}

/** A silence that is meant: the parent has ended the watching himself, or the camera was off all the time. */
export async function expectSilence(stage: Stage, { how, why }: { how: string; why: string }) {
  const since = Date.now();
  await sleep(LIMIT_S);
  const alarm = stage.sound.alarms.find(({ from }) => from > since);
  if (!alarm) return stage.report({ how, verdict: 'as it should be', note: why });
  await stage.report({ how, sound: inSeconds(alarm.from - since), verdict: 'FALSE ALARM', note: why });
}

/** In time all is well again by itself: the picture moves, nothing sounds, and no alert is left. */
export async function expectRecovery(stage: Stage, patience: number, { name, how }: { name?: string; how: string }) {
  const since = Date.now();
  const isWell = async () => stage.moves('Nursery') && !stage.sound.isSounding && !(await stage.dialogs()).length;
  while (!(await isWell()) && Date.now() < since + patience * 1_000) await sleep(0.5);
  const back = inSeconds(Date.now() - since);
  await sleep(6); // it has to last
  const rang = stage.sound.alarms.at(-1);
  const note = rang && `the alarm has sounded for ${inSeconds(rang.to - rang.from)} s`;
  await stage.report({ name, how, back, verdict: (await isWell()) ? 'kept' : 'BROKEN', note });
}
