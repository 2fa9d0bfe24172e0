// Where a picture lies behind the round hole that an avatar is cut from, and how it is drawn there.

/** The top left corner of the picture on the square canvas, and its size in percent. */
export interface Placement {
  x: number;
  y: number;
  zoom: number;
}

export const MIN_ZOOM = 10;
export const MAX_ZOOM = 200;
export const ZOOM_STEP = 10;
export const FIRST_ZOOM = 20;
const MAX_SIDE = 300;
const MARGIN = 10;

export const cropSide = (windowWidth: number): number => Math.min(Math.trunc(windowWidth * 0.8), MAX_SIDE);
export const cropRadius = (side: number): number => side / 2 - MARGIN;

export function centred({ width, height }: { width: number; height: number }, side: number, zoom: number): Placement {
  return { x: (side - (width * zoom) / 100) / 2, y: (side - (height * zoom) / 100) / 2, zoom };
}

/** What lies in the middle of the canvas stays there. */
export function zoomed({ x, y, zoom }: Placement, wanted: number, side: number): Placement {
  if (!Number.isFinite(wanted)) return { x, y, zoom };
  const next = Math.min(Math.max(Math.round(wanted), MIN_ZOOM), MAX_ZOOM);
  const centre = side / 2;
  const move = (corner: number) => centre - ((centre - corner) * next) / zoom;
  return { x: move(x), y: move(y), zoom: next };
}

function circle(context: CanvasRenderingContext2D): void {
  const { width } = context.canvas;
  context.beginPath();
  context.arc(width / 2, width / 2, cropRadius(width), 0, 2 * Math.PI);
}

export function drawAvatar(
  context: CanvasRenderingContext2D,
  image: HTMLImageElement,
  { x, y, zoom }: Placement,
): void {
  context.save();
  circle(context);
  context.clip();
  context.drawImage(image, x, y, (image.width * zoom) / 100, (image.height * zoom) / 100);
  context.restore();
}

/** What the user sees while choosing the part. */
export function drawCropper(context: CanvasRenderingContext2D, image: HTMLImageElement, placement: Placement): void {
  const { width: side } = context.canvas;
  context.fillStyle = '#f7f7f8';
  context.fillRect(0, 0, side, side);
  drawAvatar(context, image, placement);
  context.strokeStyle = 'rgb(255 255 255 / 50%)';
  context.lineWidth = 1;
  context.beginPath();
  for (const part of [0.25, 0.5, 0.75]) {
    context.moveTo(side * part, 0);
    context.lineTo(side * part, side);
    context.moveTo(0, side * part);
    context.lineTo(side, side * part);
  }
  context.stroke();
  circle(context);
  context.strokeStyle = '#fff';
  context.lineWidth = 2;
  context.stroke();
}
