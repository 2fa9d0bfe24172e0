// A viewer can ask the camera device to light the room with its screen.
import { isAboutCamera, knownValue, knownValues, type PeerMessage } from './peerMessage';

export const SCREEN_LIGHT_COLORS = ['red', 'warm', 'white'] as const;
export type ScreenLightColor = (typeof SCREEN_LIGHT_COLORS)[number];

const SCREEN_LIGHT_CSS: Record<ScreenLightColor, string> = { red: '#ff2a1a', warm: '#ffb76b', white: '#ffffff' };

export const DEFAULT_LIGHT_SECONDS = 60;
export const MIN_LIGHT_SECONDS = 5;
export const MAX_LIGHT_SECONDS = 300;

export type ScreenLightRequest = { on: false } | { on: true; color: ScreenLightColor; seconds: number };

/** What a viewer knows of the camera's screen. Without colours the camera offers no light. */
export interface RemoteScreenState {
  dark: boolean;
  light: ScreenLightColor | null;
  endsAt: number | null;
  colors: ScreenLightColor[];
}

const colorOf = (value: unknown): ScreenLightColor => knownValue(SCREEN_LIGHT_COLORS, value, 'red');

const secondsOf = (value: unknown): number =>
  typeof value === 'number' && Number.isFinite(value)
    ? Math.min(MAX_LIGHT_SECONDS, Math.max(MIN_LIGHT_SECONDS, Math.round(value)))
    : DEFAULT_LIGHT_SECONDS;

export const lightCss = (color: unknown): string => SCREEN_LIGHT_CSS[colorOf(color)];

/** Without a light it turns the screen light off. */
export const screenLightMessage = (camera: string, light?: { color?: string; seconds?: number }): PeerMessage =>
  light
    ? { type: 'screen-light', camera, on: true, color: colorOf(light.color), seconds: secondsOf(light.seconds) }
    : { type: 'screen-light', camera, on: false };

export function parseScreenLight(message: PeerMessage, camera: string): ScreenLightRequest | undefined {
  if (message.type !== 'screen-light' || !isAboutCamera(message, camera)) return undefined;
  if (message.on !== true) return { on: false };
  return { on: true, color: colorOf(message.color), seconds: secondsOf(message.seconds) };
}

export const screenStateMessage = (
  camera: string,
  { dark, light }: { dark: boolean; light: { color: ScreenLightColor; endsAt: number } | null },
): PeerMessage => ({
  type: 'screen-state',
  camera,
  dark,
  light: light?.color ?? null,
  endsAt: light?.endsAt ?? null,
  colors: SCREEN_LIGHT_COLORS,
});

export function parseScreenState(message: PeerMessage): RemoteScreenState | undefined {
  if (message.type !== 'screen-state') return undefined;
  const colors = knownValues(SCREEN_LIGHT_COLORS, message.colors);
  return {
    dark: message.dark === true,
    light: knownValue(colors, message.light, null),
    endsAt: typeof message.endsAt === 'number' ? message.endsAt : null,
    colors,
  };
}
