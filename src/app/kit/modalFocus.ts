import { isPressKey } from './press';

const MODALS = '.dialog, .popup, .sheet-modal, .actions-modal';

/** The kit leaves the focus below what opens over the page; here it follows, and goes back afterwards. */
export function moveFocusWithModals(page: Document = document): void {
  const focusBefore = new WeakMap<HTMLElement, HTMLElement>();

  page.addEventListener('modal:open', ({ target }) => {
    const modal = target as HTMLElement;
    if (!modal.matches(MODALS)) return;
    focusBefore.set(modal, page.activeElement as HTMLElement);
    modal.tabIndex = -1;
    const field = modal.querySelector<HTMLElement>('[autofocus]');
    (field ?? modal).focus({ preventScroll: true });
  });
  page.addEventListener('modal:close', ({ target }) => {
    const modal = target as HTMLElement;
    const hasMovedOn = page.activeElement !== page.body && !modal.contains(page.activeElement);
    if (!hasMovedOn) focusBefore.get(modal)?.focus({ preventScroll: true });
  });

  // A key that is held down while something opens or closes would go on to press what has the focus next.
  page.addEventListener(
    'keydown',
    (event) => {
      if (event.repeat && isPressKey(event) && (event.target as Element).matches('button, a')) event.preventDefault();
    },
    true,
  );
}
