import type { WebContents } from 'electron';
import type { SignOfLife } from '../shared/bridge';
import type { Logger } from '../shared/log';
import { LONGEST_HANG_MS } from '../shared/longest-hang';

const INTERVAL_MS = 15_000;
/** Counted, not timed: the computer may have slept between two questions. */
const MOST_UNANSWERED = LONGEST_HANG_MS / INTERVAL_MS - 1;

export interface PageLifeOptions {
  getPage: () =>
    | Pick<WebContents, 'executeJavaScript' | 'forcefullyCrashRenderer' | 'isDevToolsOpened' | 'isLoadingMainFrame'>
    | undefined;
  /** The picture of a watched camera moves. */
  onMoving: () => void;
  log: Pick<Logger, 'warn'>;
}

/**
 * Asks the window's page for signs of life, since one that hangs could not wake anybody. It is ended; whoever owns the
 * window then loads it again, and the page rings for what it has watched. Returns a function that ends the asking.
 */
export function watchPageLife({ getPage, onMoving, log }: PageLifeOptions): () => void {
  let unanswered = 0;

  const ask = async () => {
    const page = getPage();
    if (!page || page.isLoadingMainFrame() || page.isDevToolsOpened()) {
      unanswered = 0;
      return;
    }
    if (unanswered >= MOST_UNANSWERED) {
      unanswered = 0;
      log.warn("The window's page hangs and is ended");
      page.forcefullyCrashRenderer();
      return;
    }
    unanswered += 1;
    // A page that answers with an error lives as well.
    const answer: SignOfLife | undefined = await page
      .executeJavaScript('globalThis.dormeloSignOfLife?.()')
      .catch(() => undefined);
    unanswered = 0;
    if (answer?.moving) onMoving();
  };
  const timer = setInterval(() => void ask(), INTERVAL_MS).unref();
  return () => clearInterval(timer);
}
