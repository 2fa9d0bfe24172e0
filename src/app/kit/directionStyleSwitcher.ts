import type { Direction } from '../../shared/i18n/languages';

const STORAGE_KEY = 'dormelo.direction';
const MARKER = 'data-direction-styles';
const CURRENT_ID = 'direction-styles';

export interface DirectionStyleOptions {
  /** The kit's stylesheet for text from left to right. */
  ltrHref: string;
  rtlHref: string;
  doc?: Document;
  storage?: Pick<Storage, 'getItem' | 'setItem'>;
  onDirection?: (direction: Direction) => void;
  MutationObserverClass?: typeof MutationObserver;
}

export interface DirectionStyleSwitcher {
  direction(): Direction;
  apply(value: string | null | undefined): void;
  /** Settles when the current stylesheet is there, or can't be had. */
  ready(): Promise<void>;
  dispose(): void;
}

const normalise = (value: string | null | undefined): Direction => (value?.toLowerCase() === 'rtl' ? 'rtl' : 'ltr');

/** A page may be denied its storage; each start then begins from left to right. */
function attempt<Result>(action: () => Result): Result | undefined {
  try {
    return action();
  } catch {
    return undefined;
  }
}

/** Keeps the kit's stylesheet in the form that fits the page's direction, without a moment without styles. */
export function createDirectionStyleSwitcher({
  ltrHref,
  rtlHref,
  doc = document,
  storage = attempt(() => globalThis.localStorage),
  onDirection = () => {},
  MutationObserverClass = globalThis.MutationObserver,
}: DirectionStyleOptions): DirectionStyleSwitcher {
  const root = doc.documentElement;
  let direction: Direction | undefined;
  let current: HTMLLinkElement | undefined;
  let settled = Promise.resolve();
  let settle = () => {};

  function insert(link: HTMLLinkElement, previous: HTMLLinkElement | undefined): void {
    if (!previous?.isConnected) {
      doc.head.prepend(link); // before the page's own stylesheet, which refines it
      return;
    }
    previous.after(link);
    void settled.then(() => {
      if (link !== current) return;
      for (const other of doc.querySelectorAll(`link[${MARKER}]`)) if (other !== link) other.remove();
    });
  }

  function apply(value: string | null | undefined): void {
    const wanted = normalise(value);
    if (wanted === direction) return;
    direction = wanted;
    attempt(() => storage?.setItem(STORAGE_KEY, wanted));

    const previous = current;
    const link = doc.createElement('link');
    link.rel = 'stylesheet';
    link.href = wanted === 'rtl' ? rtlHref : ltrHref;
    link.dataset.direction = wanted;
    link.setAttribute(MARKER, '');
    const settleOvertaken = settle;
    settled = new Promise((resolve) => {
      settle = resolve;
      for (const event of ['load', 'error']) link.addEventListener(event, () => resolve(), { once: true });
    });
    void settled.then(settleOvertaken); // a link removed before it has loaded never says so itself
    current = link;
    insert(link, previous);
    previous?.removeAttribute('id');
    link.id = CURRENT_ID;
    onDirection(wanted);
  }

  const given = root.getAttribute('dir');
  apply(given || attempt(() => storage?.getItem(STORAGE_KEY)));
  if (!given && direction === 'rtl') root.setAttribute('dir', 'rtl');

  const observer = MutationObserverClass && new MutationObserverClass(() => apply(root.getAttribute('dir')));
  observer?.observe(root, { attributeFilter: ['dir'] });

  return {
    direction: () => normalise(direction),
    apply,
    ready: () => settled,
    dispose: () => observer?.disconnect(),
  };
}
