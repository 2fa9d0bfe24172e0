// A press that is held on a row of a list. The kit only knows it from touch screens.
import { f7 } from 'framework7-vue';
import { isPress } from './press';

const HOLD_MS = 750;
const HAND_TREMOR_PX = 10;
const REVEALED_MS = 1_000;

/** Call it when a pointer goes down. The click that ends a held press or a swipe then does nothing. */
export function watchHold(press: PointerEvent, onHold: () => void): void {
  if (!isPress(press)) return;
  const watching = new AbortController();
  const { signal } = watching;
  const timer = setTimeout(() => {
    watching.abort();
    swallowClick();
    onHold();
  }, HOLD_MS);
  const end = () => {
    clearTimeout(timer);
    watching.abort();
  };
  addEventListener('pointerup', end, { signal });
  addEventListener('pointercancel', end, { signal });
  const onMove = ({ clientX, clientY }: PointerEvent) => {
    if (Math.hypot(clientX - press.clientX, clientY - press.clientY) <= HAND_TREMOR_PX) return;
    end();
    swallowClick();
  };
  addEventListener('pointermove', onMove, { signal });
}

function swallowClick(): void {
  const waiting = new AbortController();
  const { signal } = waiting;
  const stop = (click: Event) => {
    click.preventDefault();
    click.stopImmediatePropagation();
  };
  addEventListener('click', stop, { signal, capture: true });
  // The click follows the release at once.
  const release = () => setTimeout(() => waiting.abort());
  addEventListener('pointerup', release, { signal });
  addEventListener('pointercancel', release, { signal });
}

/** Shows for a moment what a swipe on the row would bring. */
export function revealActions(row: HTMLElement): void {
  f7.swipeout.open(row);
  setTimeout(() => f7.swipeout.close(row), REVEALED_MS);
}
