import { onBeforeUnmount, onMounted } from 'vue';

/** What takes the key for itself. */
const COVERS =
  '.modal-in:not(.toast), .panel-in:not(.panel-in-breakpoint), .desktop-sidebar[data-revealed], .coachmark-overlay';

/** Calls the function when Escape is pressed while nothing lies over the page. */
export function onEscape(leave: () => void): void {
  const listen = ({ key }: KeyboardEvent) => {
    if (key === 'Escape' && !document.querySelector(COVERS)) leave();
  };
  // Before the key closes a cover, which would then be gone already.
  onMounted(() => window.addEventListener('keydown', listen, true));
  onBeforeUnmount(() => window.removeEventListener('keydown', listen, true));
}
