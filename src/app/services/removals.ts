// The server ends the streams of a camera, a family or a whole account before it answers that they are removed. Who has
// asked for that must not be woken by it.
import { followSession } from './sessionGeneration';

interface Watched {
  id: string;
  account: string;
}

/** The answers, by the id of the camera or of the family's account. */
const removals = new Map<string, Promise<unknown>>();
/** The same for the account of a session. */
let deletion: { answer: Promise<unknown>; isCurrent(): boolean } | undefined;

export function removing<Answer>(id: string, answer: Promise<Answer>): Promise<Answer> {
  removals.set(id, answer);
  return answer;
}

export function deletingAccount<Answer>(answer: Promise<Answer>): Promise<Answer> {
  deletion = { answer, isCurrent: followSession() };
  return answer.catch((error) => {
    deletion = undefined;
    throw error;
  });
}

/** The answer to the user's last wish to lose this camera, or all that he has. It may be that they stay. */
export function removalOf(camera?: Watched): Promise<unknown> | undefined {
  if (deletion?.isCurrent()) return deletion.answer;
  return camera && (removals.get(camera.id) ?? removals.get(camera.account));
}

/** Who begins to watch a camera has it, perhaps again. */
export function forgetRemoval({ id, account }: Watched): void {
  removals.delete(id);
  removals.delete(account);
}
