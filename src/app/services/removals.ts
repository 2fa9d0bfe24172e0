// The server ends the streams of a camera or a family before it answers that they are removed. Who has asked for that
// must not be woken by it.

interface Watched {
  id: string;
  account: string;
}

/** The answers, by the id of the camera or of the family's account. */
const removals = new Map<string, Promise<unknown>>();

export function removing<Answer>(id: string, answer: Promise<Answer>): Promise<Answer> {
  removals.set(id, answer);
  return answer;
}

/** The answer to the user's last wish to lose this camera, which may be that it stays. */
export const removalOf = ({ id, account }: Watched) => removals.get(id) ?? removals.get(account);

/** Who begins to watch a camera has it, perhaps again. */
export function forgetRemoval({ id, account }: Watched): void {
  removals.delete(id);
  removals.delete(account);
}
