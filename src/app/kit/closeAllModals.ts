import type Framework7 from 'framework7/types';
import { f7 } from 'framework7-vue';

const MODALS = {
  dialog: '.dialog',
  sheet: '.sheet-modal',
  popup: '.popup',
  popover: '.popover',
  actions: '.actions-modal',
} as const;
const BACKDROPS = '.sheet-backdrop, .popup-backdrop, .dialog-backdrop';

const all = (selector: string) => document.querySelectorAll<HTMLElement>(selector);

/** Closes whatever lies over the page, and tells the pages to close their own sheets. Never fails. */
export function closeAllModals(app: Framework7 = f7): void {
  try {
    for (const [kind, selector] of Object.entries(MODALS)) {
      const { close } = app[kind as keyof typeof MODALS];
      for (const element of all(`${selector}.modal-in`)) close(element, kind === 'dialog');
    }
    for (const panel of all('.panel-in')) app.panel.close(panel, false);
    for (const backdrop of all(BACKDROPS)) backdrop.classList.remove('backdrop-in');
    app.emit('app:close-modals');
  } catch (error) {
    console.debug('Error in closeAllModals:', error);
  }
}
