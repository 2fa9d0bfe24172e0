/** The wait before the next attempt after so many failures; the last one repeats. */
export const delayAfter = (failures: number, delays: readonly number[]): number =>
  delays[Math.min(Math.max(failures, 0), delays.length - 1)] ?? 0;
