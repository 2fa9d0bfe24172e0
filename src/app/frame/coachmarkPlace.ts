import type { Coachmark } from '../stores/onboarding';

const MARGIN_PX = 16;
const FRAME_PX = 6;
/** Of a camera's picture, with the microphone in it. */
const LOWER_EDGE_PX = 84;

type Rect = Pick<DOMRect, 'top' | 'bottom' | 'left' | 'width' | 'height'>;
type WindowSize = { innerWidth: number; innerHeight: number };

const clamp = (value: number, min: number, max: number): number => Math.max(min, Math.min(value, max));

/** Where the card stands, as styles: beside its target, or in the middle of the window without one. */
export function placeCard(
  target: Rect | undefined,
  placement: Coachmark['placement'],
  { innerWidth, innerHeight }: WindowSize,
  cardHeight = 0,
): Record<string, string> {
  const windowWidth = innerWidth || 360;
  const windowHeight = innerHeight || 640;
  if (!target) {
    return {
      top: '50%',
      left: '50%',
      width: `${Math.min(windowWidth * 0.9, 360)}px`,
      transform: 'translate(-50%, -50%)',
    };
  }
  const width = Math.min(windowWidth - 2 * MARGIN_PX, 340);
  const centred = target.left + target.width / 2 - width / 2;
  const below = target.bottom + MARGIN_PX;
  const above = target.top - MARGIN_PX - cardHeight;
  let top = Math.min(below, windowHeight - 200);
  if (placement === 'top') top = Math.max(target.top - 180, MARGIN_PX);
  else if (below + cardHeight > windowHeight - MARGIN_PX) {
    // Not over its target, or at least not over the microphone.
    const overPicture = clamp(
      target.bottom - LOWER_EDGE_PX - cardHeight,
      MARGIN_PX,
      Math.max(target.top, 0) + MARGIN_PX,
    );
    top = above >= MARGIN_PX ? above : Math.min(top, overPicture);
  }
  return {
    top: `${top}px`,
    left: `${clamp(centred, MARGIN_PX, windowWidth - width - MARGIN_PX)}px`,
    width: `${width}px`,
    // In some languages the text is longer than the room kept for it; its button must not leave the window.
    transform: `translateY(min(0px, ${windowHeight - MARGIN_PX - top}px - 100%))`,
  };
}

/** The frame around the target. */
export const placeFrame = ({ top, left, width, height }: Rect): Record<string, string> => ({
  top: `${top - FRAME_PX}px`,
  left: `${left - FRAME_PX}px`,
  width: `${width + 2 * FRAME_PX}px`,
  height: `${height + 2 * FRAME_PX}px`,
});
