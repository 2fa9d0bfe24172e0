import type { BrowserWindow, Tray } from 'electron';
import type { Message, Messages } from '../shared/bridge';
import type { DesktopShell } from './desktop-shell';
import { POPOVER_GAP, POPOVER_MAX_HEIGHT, POPOVER_MIN_HEIGHT, POPOVER_SIZE, popoverPosition } from './geometry';

/** The longest click: pressed, it takes the popover's focus, and only released it reaches the tray icon. */
const CLICK_MAX_MS = 250;

export interface PopoverOptions {
  shell: Pick<DesktopShell, 'createPopoverWindow' | 'screen'>;
  getTray: () => Pick<Tray, 'getBounds'> | undefined;
}

/** The small window at the tray icon. It is made once, and then only shown and hidden. */
export class PopoverWindow {
  readonly #options: PopoverOptions;
  popover?: BrowserWindow;
  /** What the page has asked for. */
  #popoverHeight = POPOVER_SIZE.height;
  #lostFocusAt = Number.NEGATIVE_INFINITY;

  constructor(options: PopoverOptions) {
    this.#options = options;
  }

  /** The window, unless it has been destroyed. */
  get open(): BrowserWindow | undefined {
    return this.popover?.isDestroyed() ? undefined : this.popover;
  }

  togglePopover(): void {
    if (this.open?.isVisible()) {
      this.hide();
      return;
    }
    if (this.open && performance.now() - this.#lostFocusAt < CLICK_MAX_MS) return; // this very click has closed it
    this.show();
  }

  show(): void {
    const popover = this.open ?? this.#create();
    this.placePopover();
    popover.show();
    popover.focus();
    this.send('app:shown', { shown: true });
  }

  hide(): void {
    this.open?.hide();
  }

  placePopover(): void {
    const icon = this.#options.getTray()?.getBounds();
    const { workArea } = this.#options.shell.screen.getDisplayNearestPoint({ x: icon?.x ?? 0, y: icon?.y ?? 0 });
    const height = Math.min(this.#popoverHeight, workArea.height - 2 * POPOVER_GAP);
    const size = { width: POPOVER_SIZE.width, height };
    const { x, y } = popoverPosition(icon, size, workArea);
    this.open?.setContentSize(size.width, size.height);
    this.open?.setPosition(x, y, false);
  }

  /** Takes the height of the page's content; answers whether it was one. */
  fitPopover(value: unknown): boolean {
    const height = Math.round(Number(value));
    if (!Number.isFinite(height) || height <= 0) return false;
    this.#popoverHeight = Math.min(Math.max(height, POPOVER_MIN_HEIGHT), POPOVER_MAX_HEIGHT);
    if (this.open) this.placePopover();
    return true;
  }

  send<Name extends Message>(channel: Name, payload: Messages[Name]): void {
    this.open?.webContents.send(channel, payload);
  }

  #create(): BrowserWindow {
    const popover = this.#options.shell.createPopoverWindow();
    popover.on('blur', () => {
      if (popover.isVisible()) this.#lostFocusAt = performance.now();
      this.hide();
    });
    // The next click makes a new one.
    const giveUp = () => popover.isDestroyed() || popover.destroy();
    popover.webContents.on('render-process-gone', giveUp);
    popover.webContents.on('did-fail-load', giveUp);
    this.popover = popover;
    return popover;
  }
}
