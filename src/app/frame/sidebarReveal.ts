import { readonly, ref } from 'vue';
import { systemTimers, type Timer, type Timers } from '../util/timers';

export const SIDEBAR_REVEAL_DELAY_MS = 250;
export const SIDEBAR_CONCEAL_DELAY_MS = 600;
export const SIDEBAR_TOGGLE_KEY = 'F6';
export const SIDEBAR_FOCUSABLE =
  'a[href], button:not([disabled]), input:not([disabled]), [tabindex]:not([tabindex="-1"])';
const SELECTED = '.item-selected';

type Box = Pick<HTMLElement, 'contains' | 'querySelector' | 'focus'>;

export interface SidebarRevealOptions {
  panel(): Box | undefined;
  /** The strip at the window's edge. */
  edge(): Box | undefined;
  /** Whether the sidebar hides itself now. */
  autoHide(): boolean;
  /** Whether the window has room for a revealed sidebar. */
  isWide(): boolean;
  /** Settles when what has changed is drawn. */
  rendered(): Promise<unknown>;
  doc?: Pick<Document, 'activeElement' | 'addEventListener' | 'removeEventListener'>;
  timers?: Timers;
}

/** When the self-hiding sidebar slides in and out, and where the keyboard's focus goes meanwhile. */
export class SidebarReveal {
  readonly #shown = ref(false);
  readonly revealed = readonly(this.#shown);
  readonly #options: SidebarRevealOptions;
  readonly #doc: NonNullable<SidebarRevealOptions['doc']>;
  readonly #timers: Timers;
  #revealTimer?: Timer;
  #concealTimer?: Timer;
  #focusBefore: Element | null = null;

  constructor(options: SidebarRevealOptions) {
    this.#options = options;
    this.#doc = options.doc ?? document;
    this.#timers = options.timers ?? systemTimers;
  }

  /** Follows keys and clicks in the whole document, until `dispose`. */
  listen(): void {
    this.#doc.addEventListener('keydown', this.#onKey);
    this.#doc.addEventListener('pointerdown', this.#onPress);
  }

  dispose(): void {
    this.#clearTimers();
    this.#doc.removeEventListener('keydown', this.#onKey);
    this.#doc.removeEventListener('pointerdown', this.#onPress);
  }

  reveal({ withFocus = false } = {}): void {
    if (!this.#canReveal()) return;
    this.#clearTimers();
    if (withFocus && !this.#shown.value) this.#focusBefore = this.#doc.activeElement;
    this.#shown.value = true;
    if (withFocus) this.#focusPanel();
  }

  conceal({ returnFocus = false } = {}): void {
    this.#clearTimers();
    if (!this.#shown.value) return;
    const hadFocus = this.#panelHasFocus();
    this.#shown.value = false;
    if (returnFocus && hadFocus) {
      const before = this.#focusBefore as HTMLElement | null;
      if (before?.isConnected) before.focus();
      else this.#options.edge()?.focus();
    }
    this.#focusBefore = null;
  }

  /** The sidebar begins or ends to hide itself. */
  reset(): void {
    this.#clearTimers();
    this.#shown.value = false;
    this.#focusBefore = null;
  }

  /** Call it before the panel is drawn anew on the window's other side. */
  keepFocus(): void {
    if (this.#shown.value && this.#panelHasFocus()) this.#focusPanel();
  }

  onEdgeEnter({ pointerType }: Pick<PointerEvent, 'pointerType'>): void {
    if (pointerType === 'touch' || this.#shown.value || !this.#canReveal()) return;
    this.#timers.clearTimeout(this.#revealTimer);
    this.#revealTimer = this.#timers.setTimeout(() => this.reveal(), SIDEBAR_REVEAL_DELAY_MS);
  }

  onEdgeLeave(pointer: Pick<PointerEvent, 'pointerType'>): void {
    this.#timers.clearTimeout(this.#revealTimer);
    this.onPanelLeave(pointer); // a quick pointer is gone before the panel has slid under it
  }

  onEdgePress({ pointerType }: Pick<PointerEvent, 'pointerType'>): void {
    if (pointerType === 'touch' || pointerType === 'pen') this.reveal();
  }

  onEdgeClick({ detail }: Pick<MouseEvent, 'detail'>): void {
    if (detail > 0) this.reveal();
    else this.#toggle(); // a click without a count comes from the keyboard
  }

  onPanelEnter(): void {
    this.#timers.clearTimeout(this.#concealTimer);
  }

  onPanelLeave({ pointerType }: Pick<PointerEvent, 'pointerType'>): void {
    if (pointerType === 'touch' || !this.#shown.value) return;
    this.#timers.clearTimeout(this.#concealTimer);
    this.#concealTimer = this.#timers.setTimeout(() => this.conceal(), SIDEBAR_CONCEAL_DELAY_MS);
  }

  /** The focus leaves the panel or the edge; without a new element it has left the window. */
  onFocusOut({ relatedTarget }: Pick<FocusEvent, 'relatedTarget'>): void {
    if (this.#shown.value && relatedTarget && !this.#isOurs(relatedTarget)) this.conceal();
  }

  readonly #onKey = (event: KeyboardEvent): void => {
    if (!this.#options.autoHide()) return;
    if (event.key === SIDEBAR_TOGGLE_KEY) {
      event.preventDefault();
      this.#toggle();
    } else if (event.key === 'Escape' && this.#shown.value) {
      event.preventDefault();
      event.stopPropagation();
      this.conceal({ returnFocus: true });
    }
  };

  readonly #onPress = ({ target }: Event): void => {
    if (this.#shown.value && !this.#isOurs(target)) this.conceal();
  };

  #toggle(): void {
    if (this.#shown.value) this.conceal({ returnFocus: true });
    else this.reveal({ withFocus: true });
  }

  #canReveal(): boolean {
    return this.#options.autoHide() && this.#options.isWide();
  }

  #isOurs(target: EventTarget | null): boolean {
    const node = target as Node | null;
    return Boolean(this.#options.panel()?.contains(node) || this.#options.edge()?.contains(node));
  }

  #panelHasFocus(): boolean {
    return Boolean(this.#options.panel()?.contains(this.#doc.activeElement));
  }

  #focusPanel(): void {
    void this.#options.rendered().then(() => {
      if (!this.#shown.value) return;
      const panel = this.#options.panel();
      const target =
        panel?.querySelector<HTMLElement>(SELECTED) ?? panel?.querySelector<HTMLElement>(SIDEBAR_FOCUSABLE);
      target?.focus();
    });
  }

  #clearTimers(): void {
    this.#timers.clearTimeout(this.#revealTimer);
    this.#timers.clearTimeout(this.#concealTimer);
  }
}
