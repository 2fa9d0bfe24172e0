// What a user sees of the app outside its windows, and does there.
import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import type { StatusColor } from '../../src/shared/relay-summary';
import type { RunningApp } from './start-app';

/** The addresses of the two pages on the development shell. */
export const WINDOW = /\.localhost\/(?!popover)/;
export const POPOVER = /\.localhost\/popover/;

export function desktopOf({ panel, page }: Pick<RunningApp, 'panel' | 'page'>) {
  const icon = panel.getByRole('button', { name: 'Tray icon' });
  const card = (isPopover: boolean) =>
    panel.locator(isPopover ? '[data-window*="popover.html"]' : '[data-window]:not([data-window*="popover.html"])');

  async function openMenu() {
    await icon.click({ button: 'right' });
    return panel.getByRole('menu');
  }

  return {
    icon,
    windowCard: card(false),
    popoverCard: card(true),
    async openPopover(): Promise<Page> {
      if (!(await card(true).filter({ hasText: 'shown' }).count())) await icon.click();
      return page(POPOVER);
    },
    /** The texts of the tray's menu. */
    async menu(): Promise<string[]> {
      const texts = await (await openMenu()).locator('[role^=menuitem]').allTextContents();
      await panel.locator('body').click({ position: { x: 1, y: 60 } }); // closes it, and the popover
      return texts;
    },
    async choose(item: string): Promise<void> {
      await (await openMenu()).getByText(item).click();
    },
    /** By the names of the panel's buttons for the computer, in this order. */
    async happens(...events: string[]): Promise<void> {
      for (const name of events) await panel.getByRole('button', { name, exact: true }).click();
    },
    tooltip: () => panel.getByRole('tooltip').textContent(),
    async color(): Promise<StatusColor | undefined> {
      const shown = (await icon.locator('img').getAttribute('src'))?.split(',')[1];
      for (const color of ['grey', 'green', 'amber', 'red'] as const) {
        if (shown === (await readFile(`src/main/assets/tray-${color}.png`, 'base64'))) return color;
      }
      return undefined;
    },
  };
}
