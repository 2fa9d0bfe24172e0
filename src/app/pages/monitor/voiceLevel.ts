const VOICE_FLOOR_RMS = 0.01;
const VOICE_CEILING_RMS = 0.25;
const VOICE_RISE_MS = 50;
const VOICE_FALL_MS = 300;

const clamp = (value: number): number => (Number.isFinite(value) ? Math.min(1, Math.max(0, value)) : 0);

/** The root mean square of sound samples from -1 to 1. */
export function loudnessOf(samples: Float32Array): number {
  if (samples.length === 0) return 0;
  return Math.sqrt(samples.reduce((sum, sample) => sum + sample * sample, 0) / samples.length);
}

/** Follows the voice from 0 to 1, fast upwards and slowly downwards. */
export function nextVoiceLevel(level: number, loudness: number, elapsedMs: number): number {
  const target = Math.sqrt(clamp((loudness - VOICE_FLOOR_RMS) / (VOICE_CEILING_RMS - VOICE_FLOOR_RMS)));
  const inertia = target > level ? VOICE_RISE_MS : VOICE_FALL_MS;
  return clamp(level + (target - level) * (1 - Math.exp(-Math.max(0, elapsedMs) / inertia)));
}
