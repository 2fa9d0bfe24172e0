import { onBeforeUnmount, onMounted } from 'vue';

/** For a page of several steps: the navbar's way back leaves it only when `stepBack` had no step to take back. */
export function onWayBack(stepBack: () => boolean): void {
  const listen = (event: Event) => {
    if (!(event.target as Element).closest('.navbar .back') || !stepBack()) return;
    event.preventDefault();
    event.stopPropagation(); // before it reaches the kit
  };
  onMounted(() => window.addEventListener('click', listen, true));
  onBeforeUnmount(() => window.removeEventListener('click', listen, true));
}
