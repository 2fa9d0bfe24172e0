import type { Router } from 'framework7/types';
import { f7, f7ready } from 'framework7-vue';

/** The pages of the route table, by the name of their route. */
export type PageName =
  | 'login'
  | 'register'
  | 'invite'
  | 'monitor'
  | 'cameras'
  | 'camera-sharing'
  | 'ip-camera-add'
  | 'ip-camera-edit'
  | 'diagnostics'
  | 'desktop-logs'
  | 'bug-report'
  | 'profile'
  | 'settings'
  | 'settings-language'
  | 'settings-privacy-security'
  | 'settings-monitor-alerting'
  | 'invite-user'
  | 'legal'
  | 'delete-account';

type NavigateOptions = Parameters<Router.Router['navigate']>[1];

const RETRY_MS = 50;

let wish: ((router: Router.Router) => unknown) | undefined;
let retry: ReturnType<typeof setTimeout> | undefined;

/** Shows a page of the main view. */
export const navigate = (path: string, options?: NavigateOptions): void =>
  wishFor((router) => router.navigate(path, options));

/** Shows the page before this one, or the given one when there is none. */
export const navigateBackOr = (path: string): void =>
  wishFor((router) => (router.history.length > 1 ? router.back() : router.navigate(path)));

/** Shows the page before this one; that of the cameras when a reload has left none. */
export const navigateBack = (): void => navigateBackOr('/cameras');

/** The kit's arrow does nothing on a page that has none before it, as after a reload or an account's deletion. */
export const leaveOnlyPage = (): void =>
  wishFor((router) => router.history.length === 1 && router.navigate('/', { clearPreviousHistory: true }));

/** For a page that has done its work: goes back, or to the given path, unless the user has gone elsewhere meanwhile. */
export const leavePage = (name: PageName, path?: string): void => {
  if (currentRoute()?.name !== name) return;
  if (path) navigate(path);
  else navigateBack();
};

/** Takes the pages before this one away, with all that they show. */
export const forgetPreviousPages = (): void => wishFor((router) => router.clearPreviousHistory());

/**
 * The kit's router silently drops a navigation while a page transition runs or a redirect is pending, so the wish waits
 * until it is accepted; the latest wish wins.
 */
function wishFor(change: (router: Router.Router) => unknown): void {
  wish = change;
  if (retry === undefined) f7ready(carryOut);
}

/** Settles when the page that was asked for last has come. */
export async function navigationSettled(): Promise<void> {
  while (wish || !f7.views.main?.router.allowPageChange) await new Promise((resolve) => setTimeout(resolve, RETRY_MS));
}

export type PageRoute = Omit<Router.Route, 'name'> & { name?: PageName };

export const currentRoute = () => f7?.views.main?.router.currentRoute as PageRoute | undefined;

function carryOut(): void {
  clearTimeout(retry);
  retry = undefined;
  if (!wish) return;
  const router = f7.views.main?.router as (Router.Router & { swipeBackActive?: boolean }) | undefined;
  if (!router?.allowPageChange || router.swipeBackActive) {
    retry = setTimeout(carryOut, RETRY_MS);
    return;
  }
  const change = wish;
  wish = undefined;
  change(router);
}
