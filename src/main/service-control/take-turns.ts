/** Returns a function that runs tasks one after the other, whatever becomes of each. */
export function takeTurns() {
  let lastTask: Promise<unknown> = Promise.resolve();
  return function inTurn<Result>(task: () => Promise<Result>): Promise<Result> {
    const result = lastTask.then(task);
    lastTask = result.catch(() => {});
    return result;
  };
}
