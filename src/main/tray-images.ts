import type { NativeImage, nativeImage } from 'electron';
import type { StatusColor } from '../shared/relay-summary';

export type Rgb = readonly [red: number, green: number, blue: number];

export const COLORS: Readonly<Record<StatusColor, Rgb>> = {
  grey: [142, 142, 147],
  green: [52, 199, 89],
  amber: [255, 159, 10],
  red: [255, 59, 48],
};

/** The pictures travel inside the built program, as data addresses by file name. */
const addresses = import.meta.glob<string>('./assets/tray-*.png', { query: '?inline', import: 'default', eager: true });

function readImage(color: StatusColor): Buffer {
  const [, base64 = ''] = addresses[`./assets/tray-${color}.png`]?.split(',') ?? [];
  return Buffer.from(base64, 'base64');
}
const NAMES = Object.keys(COLORS) as StatusColor[];
const images = new Map(NAMES.map((name) => [COLORS[name].join(), readImage(name)]));

/** The tray icon whose sleep mask has that colour, for displays of any density. */
export function trayImage(factory: Pick<typeof nativeImage, 'createFromBuffer'>, color: Rgb): NativeImage {
  const png = images.get(color.join());
  if (!png) throw new Error(`No tray image has the colour ${color.join()}`);
  return factory.createFromBuffer(png, { scaleFactor: 2 });
}
