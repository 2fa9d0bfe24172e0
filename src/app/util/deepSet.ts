function deepEqual(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (typeof a !== 'object' || typeof b !== 'object' || a === null || b === null) return false;
  const keys = Object.keys(a);
  return (
    keys.length === Object.keys(b).length &&
    keys.every((key) => Object.hasOwn(b, key) && deepEqual(a[key as keyof typeof a], b[key as keyof typeof b]))
  );
}

/** Finds records by their content, so that a copy counts as the same one. */
export class DeepSet<T> {
  // Not a '#' field: pages hold the set in reactive state, whose proxy could not reach it.
  private readonly records: T[] = [];

  constructor(records: Iterable<T> = []) {
    for (const record of records) this.add(record);
  }

  get size(): number {
    return this.records.length;
  }

  add(record: T): this {
    if (!this.has(record)) this.records.push(record);
    return this;
  }

  has(record: T): boolean {
    return this.records.some((own) => deepEqual(own, record));
  }

  delete(record: T): boolean {
    const index = this.records.findIndex((own) => deepEqual(own, record));
    if (index >= 0) this.records.splice(index, 1);
    return index >= 0;
  }

  values(): IterableIterator<T> {
    return this.records.values();
  }

  forEach(action: (record: T) => void): void {
    for (const record of this.records) action(record);
  }

  [Symbol.iterator](): IterableIterator<T> {
    return this.values();
  }
}
