import { ref } from 'vue';
import { getDesktopBridge } from '../../platform/bridge';
import { isRealInput } from '../../util/isRealInput';
import type { Timer } from '../../util/timers';

const AWAY_AFTER_S = 600;
/** Not 'mousedown', which the talk button keeps from following its press: nothing may have moved before that. */
const INPUT_EVENTS = ['pointermove', 'pointerdown', 'keydown'];

/** Not once nobody has used the computer for ten minutes, until the first input in this window. */
export const isSomebodyThere = ref(true);

let nextLook: Timer | undefined;

async function look(idleSeconds: () => Promise<number>): Promise<void> {
  const patience = AWAY_AFTER_S - (await idleSeconds());
  if (patience > 0) nextLook = setTimeout(() => void look(idleSeconds), patience * 1_000);
  else if (isSomebodyThere.value) awaitInput();
}

function awaitInput(): void {
  isSomebodyThere.value = false;
  const waiting = new AbortController();
  const onInput = (event: Event) => {
    if (!isRealInput(event)) return;
    waiting.abort();
    isSomebodyThere.value = true;
  };
  for (const name of INPUT_EVENTS) addEventListener(name, onInput, { signal: waiting.signal, capture: true });
}

const bridge = getDesktopBridge();
bridge?.onAttention(({ attended }) => {
  clearTimeout(nextLook);
  if (!attended) void look(bridge.idleSeconds);
});
