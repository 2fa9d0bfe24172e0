/** What can be asked for, and also reports by itself when it changes. */
export interface Source<Value> {
  get(): Promise<Value>;
  /** Returns a function that ends the watch. */
  watch(listener: (value: Value) => void): () => void;
}

/**
 * Takes a value as it is and whenever it changes, until the returned function is called. The first answer may arrive
 * after a newer report, and then counts no more.
 */
export function follow<Value>({ get, watch }: Source<Value>, take: (value: Value) => void): () => void {
  let awaitsFirst = true;
  const stop = watch((value) => {
    awaitsFirst = false;
    take(value);
  });
  get().then(
    (value) => {
      if (awaitsFirst) take(value);
    },
    () => {},
  );
  return () => {
    awaitsFirst = false;
    stop();
  };
}
