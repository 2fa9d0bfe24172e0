let generation = 0;

/** Every answer that was asked for before this moment belongs to a session that is over. */
export function endSessionGeneration(): void {
  generation += 1;
}

/** Returns a test that turns false with the next sign-out. Ask it after every await, before keeping an answer. */
export function followSession(): () => boolean {
  const mine = generation;
  return () => mine === generation;
}
