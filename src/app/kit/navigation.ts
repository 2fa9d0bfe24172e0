import type { Router } from 'framework7/types';
import { f7, f7ready } from 'framework7-vue';

type NavigateOptions = Parameters<Router.Router['navigate']>[1];

const RETRY_MS = 50;

let wish: { path: string; options: NavigateOptions } | undefined;
let retry: ReturnType<typeof setTimeout> | undefined;

/**
 * Shows a page of the main view. The kit's router silently drops a navigation while a page transition runs or a
 * redirect is pending, so the wish waits until it is accepted; the latest wish wins.
 */
export function navigate(path: string, options?: NavigateOptions): void {
  wish = { path, options };
  if (retry === undefined) f7ready(carryOut);
}

/** Settles when the page that was asked for last has come. */
export async function navigationSettled(): Promise<void> {
  while (wish || !f7.views.main?.router.allowPageChange) await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
}

export const currentRoute = (): Router.Route | undefined => f7?.views.main?.router.currentRoute;

function carryOut(): void {
  clearTimeout(retry);
  retry = undefined;
  if (!wish) return;
  const router = f7.views.main?.router as (Router.Router & { swipeBackActive?: boolean }) | undefined;
  if (!router?.allowPageChange || router.swipeBackActive) {
    retry = setTimeout(carryOut, RETRY_MS);
    return;
  }
  const { path, options } = wish;
  wish = undefined;
  router.navigate(path, options);
}
