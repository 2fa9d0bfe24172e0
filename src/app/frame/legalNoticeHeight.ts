import { LEGAL_NOTICE_HEIGHT_VAR } from '../kit/layoutState';

interface Options {
  root?: HTMLElement | null;
  ResizeObserverClass?: typeof ResizeObserver;
}

/** Publishes the strip's height, so that what floats beside it can make room. Answers a function that ends this. */
export function observeLegalNoticeHeight(
  element: HTMLElement | null | undefined,
  { root = document.documentElement, ResizeObserverClass = globalThis.ResizeObserver }: Options = {},
): () => void {
  const style = root?.style;
  if (!element || !style) return () => {};
  const publish = () =>
    style.setProperty(LEGAL_NOTICE_HEIGHT_VAR, `${Math.ceil(element.getBoundingClientRect().height)}px`);
  publish();
  const observer = ResizeObserverClass && new ResizeObserverClass(publish);
  observer?.observe(element);
  return () => {
    observer?.disconnect();
    style.removeProperty(LEGAL_NOTICE_HEIGHT_VAR);
  };
}
