// Where the windows go and how large they are, in the shell's device-independent pixels.
import type { BrowserWindowConstructorOptions, WebPreferences } from 'electron';

export interface Size {
  width: number;
  height: number;
}
export interface Point {
  x: number;
  y: number;
}
export type Rectangle = Point & Size;

export const POPOVER_SIZE: Readonly<Size> = { width: 340, height: 500 };
export const POPOVER_MIN_HEIGHT = 120;
export const POPOVER_MAX_HEIGHT = 900;
/** Between the popover and the tray icon, and the edges of the screen. */
export const POPOVER_GAP = 6;

/** Has room for the sidebar beside three camera tiles in a row. */
export const DEFAULT_SIZE: Readonly<Size> = { width: 1440, height: 900 };
/** The narrowest page that still shows the sidebar, and the lowest one that shows it whole below a banner. */
export const MIN_SIZE: Readonly<Size> = { width: 960, height: 830 };

export const popoverWindowOptions = (webPreferences: WebPreferences): BrowserWindowConstructorOptions => ({
  ...POPOVER_SIZE,
  show: false,
  frame: false,
  resizable: false,
  movable: false,
  minimizable: false,
  maximizable: false,
  fullscreenable: false,
  skipTaskbar: true,
  alwaysOnTop: true,
  hasShadow: true,
  backgroundColor: '#ffffff',
  title: 'Radadaz Ozoraro',
  webPreferences,
});

/** The popover's top left corner, beside the tray icon and inside the work area. */
export function popoverPosition(icon: Rectangle | undefined, popover: Size, workArea: Rectangle): Point {
  const first: Point = { x: workArea.x + POPOVER_GAP, y: workArea.y + POPOVER_GAP };
  const last: Point = {
    x: workArea.x + workArea.width - popover.width - POPOVER_GAP,
    y: workArea.y + workArea.height - popover.height - POPOVER_GAP,
  };
  // Some trays don't tell where the icon is.
  if (!icon || (icon.width === 0 && icon.height === 0)) return { x: last.x, y: first.y };

  const inUpperHalf = icon.y + icon.height / 2 < workArea.y + workArea.height / 2;
  const x = Math.round(icon.x + icon.width / 2 - popover.width / 2);
  const y = inUpperHalf ? icon.y + icon.height + POPOVER_GAP : icon.y - popover.height - POPOVER_GAP;
  return { x: Math.min(Math.max(x, first.x), last.x), y: Math.min(Math.max(y, first.y), last.y) };
}

const atMost = (value: number, limit?: number): number =>
  limit && limit > 0 && Number.isFinite(limit) ? Math.min(value, Math.floor(limit)) : value;

export type MainWindowSize = Size & { minWidth: number; minHeight: number };

/** Nine tenths of a smaller screen, but never less than the page needs, as far as the screen has it. */
export function mainWindowSize(workArea?: Size): MainWindowSize {
  const minWidth = atMost(MIN_SIZE.width, workArea?.width);
  const minHeight = atMost(MIN_SIZE.height, workArea?.height);
  return {
    width: Math.max(minWidth, atMost(DEFAULT_SIZE.width, workArea && workArea.width * 0.9)),
    height: Math.max(minHeight, atMost(DEFAULT_SIZE.height, workArea && workArea.height * 0.9)),
    minWidth,
    minHeight,
  };
}

export interface SizedWindow {
  getSize(): number[];
  getContentSize(): number[];
  setMinimumSize(width: number, height: number): void;
  setContentSize(width: number, height: number): void;
}

/** Gives the page its minimum: the window's own minimum counts the frame in on Windows. */
export function applyContentMinimum(
  window: SizedWindow,
  { minWidth, minHeight }: Pick<MainWindowSize, 'minWidth' | 'minHeight'>,
  workArea?: Size,
): void {
  const [outerWidth = 0, outerHeight = 0] = window.getSize();
  const [width = 0, height = 0] = window.getContentSize();
  const frame: Size = { width: Math.max(0, outerWidth - width), height: Math.max(0, outerHeight - height) };
  const least: Size = {
    width: atMost(minWidth + frame.width, workArea?.width),
    height: atMost(minHeight + frame.height, workArea?.height),
  };
  window.setMinimumSize(least.width, least.height);
  const page: Size = { width: least.width - frame.width, height: least.height - frame.height };
  if (width < page.width || height < page.height) {
    window.setContentSize(Math.max(width, page.width), Math.max(height, page.height));
  }
}
