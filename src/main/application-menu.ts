import type { MenuItemConstructorOptions } from 'electron';
import type { Translate } from '../shared/i18n';

export interface ApplicationMenuOptions {
  t: Translate;
  closeWindow: () => void;
  quit: () => void;
}

/** The menu bar on macOS. */
export function applicationMenu({ t, closeWindow, quit }: ApplicationMenuOptions): MenuItemConstructorOptions[] {
  return [
    {
      label: 'Radadaz Ozoraro',
      submenu: [
        { role: 'about' },
        { type: 'separator' },
        { role: 'services' },
        { type: 'separator' },
        { role: 'hide' },
        { role: 'hideOthers' },
        { role: 'unhide' },
        { type: 'separator' },
        // Takes Command-Q, so that a habit does not end the sharing of this computer's camera.
        {
          label: t('appMenu.closeWindow'),
          accelerator: 'Command+Q',
          visible: false,
          acceleratorWorksWhenHidden: true,
          click: closeWindow,
        },
        { label: t('common.quitApp'), click: quit },
      ],
    },
    { role: 'editMenu' },
    { role: 'windowMenu' },
  ];
}
