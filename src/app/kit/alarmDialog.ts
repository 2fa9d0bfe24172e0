import type { Dialog } from 'framework7/types';
import { f7 } from 'framework7-vue';
import { createDialog, type DialogOptions } from './dialogs';

/** Who types as the alarm begins would close its alert unread. */
const UNREAD_MS = 2_000;

/** Lies above everything, also above what opens later. */
let layer: HTMLDialogElement | undefined;

function createLayer(): HTMLDialogElement {
  const created = Object.assign(document.createElement('dialog'), {
    className: 'alarm-layer color-red',
    autofocus: true, // else a key meant for something else would press the alert's button
  });
  created.setAttribute('closedby', 'none');
  document.body.append(created);
  const stayOnTop = ({ target, newState }: ToggleEvent) => {
    if (target === created || newState !== 'open' || !created.open) return;
    created.close();
    created.showModal();
  };
  document.addEventListener('toggle', (event) => stayOnTop(event as ToggleEvent), true);
  return created;
}

function ignoreKeys(): void {
  const ignore = (event: KeyboardEvent) => {
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  window.addEventListener('keydown', ignore, true);
  setTimeout(() => window.removeEventListener('keydown', ignore, true), UNREAD_MS);
}

/** The alert that nobody may overlook. It waits for none but its like. */
export function openAlarmDialog(options: DialogOptions): Dialog.Dialog | undefined {
  layer ??= createLayer();
  const above = layer;
  const { title = '' } = options;
  const look = { cssClass: 'alarm-dialog', containerEl: above, backdrop: false };
  const dialog = createDialog({ ...options, title }, look);
  if (!dialog) return undefined;
  const isShowing = () => above.querySelector('.modal-in') !== null;
  const { open } = dialog;
  dialog.open = () => {
    const { modal } = f7.params as { modal: { queueDialogs: boolean } };
    modal.queueDialogs = isShowing();
    if (!above.open) above.showModal();
    open.call(dialog);
    modal.queueDialogs = true;
  };
  dialog.on('open', ignoreKeys);
  dialog.on('closed', () => {
    if (isShowing()) return;
    above.close();
    above.blur(); // by itself it would lose the focus only after the page has looked for a place to go on
  });
  dialog.open();
  return dialog;
}
