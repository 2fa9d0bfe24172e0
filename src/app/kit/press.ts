// What the buttons that act for as long as they are held have in common.

/** A mouse presses only with its primary button. */
export const isPress = (event: Pick<PointerEvent, 'pointerType' | 'button'>): boolean =>
  event.pointerType !== 'mouse' || event.button === 0;

export const isPressKey = (event: Pick<KeyboardEvent, 'key'>): boolean => event.key === ' ' || event.key === 'Enter';

/** The button then hears of the pointer's end wherever that is. */
export function capturePointer({ currentTarget, pointerId }: Pick<PointerEvent, 'currentTarget' | 'pointerId'>): void {
  try {
    (currentTarget as Element).setPointerCapture(pointerId);
  } catch {
    // the pointer is gone already
  }
}
