/** The main process ends a page that hangs for so long. */
export const LONGEST_HANG_MS = 75_000;
