import type { ContextMenuParams, MenuItemConstructorOptions, WebContents } from 'electron';
import type { Translate } from '../shared/i18n';

type Field = Pick<ContextMenuParams, 'editFlags'>;
type Page = Pick<WebContents, 'copy' | 'cut' | 'paste' | 'selectAll'>;

/** What the right mouse button offers in a text field. The shell's own roles would be always enabled on macOS. */
export function textMenu({ editFlags }: Field, page: Page, t: Translate): MenuItemConstructorOptions[] {
  return [
    { label: t('textMenu.cut'), enabled: editFlags.canCut, click: () => page.cut() },
    { label: t('textMenu.copy'), enabled: editFlags.canCopy, click: () => page.copy() },
    { label: t('textMenu.paste'), enabled: editFlags.canPaste, click: () => page.paste() },
    { type: 'separator' },
    { label: t('textMenu.selectAll'), enabled: editFlags.canSelectAll, click: () => page.selectAll() },
  ];
}
