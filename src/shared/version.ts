/**
 * Reads versions such as 0.3.0-beta.2 and orders them, by their three numbers first and by the
 * pre-release part after that. Text that doesn't fit the pattern is read as undefined, which
 * compareVersions hands on and isNewer turns into false. Build data after a plus sign is matched
 * but not kept, so it has no say in the order.
 */
interface Version {
  core: number[];
  preRelease?: string[];
}

const PATTERN = /^v?(\d+)\.(\d+)\.(\d+)(?:-([A-Za-z0-9.-]+))?(?:\+[A-Za-z0-9.-]+)?$/;
const WHOLE_NUMBER = /^\d+$/;

function read(text: string): Version | undefined {
  const [matched, major, minor, patch, preRelease] = PATTERN.exec(text.trim()) ?? [];
  return matched ? { core: [major, minor, patch].map(Number), preRelease: preRelease?.split('.') } : undefined;
}

type Order = -1 | 0 | 1;
const order = (difference: number): Order => Math.sign(difference) as Order;

function compareIdentifiers(a: string | undefined, b: string | undefined): Order {
  // A list that ends first ranks lower: beta comes before beta.1.
  if (a === undefined || b === undefined) return a === b ? 0 : a === undefined ? -1 : 1;
  // Numbers compare by value, so beta.2 comes before beta.10; as text it would come after.
  return order(WHOLE_NUMBER.test(a) && WHOLE_NUMBER.test(b) ? Number(a) - Number(b) : a.localeCompare(b));
}

function compareLists<Item>(a: Item[], b: Item[], compare: (a: Item | undefined, b: Item | undefined) => Order): Order {
  for (let index = 0; index < Math.max(a.length, b.length); index += 1) {
    const result = compare(a[index], b[index]);
    if (result) return result;
  }
  return 0;
}

/** Nothing when either can't be read as a version. */
export function compareVersions(a: string, b: string): Order | undefined {
  const [left, right] = [read(a), read(b)];
  if (!left || !right) return undefined;
  const core = compareLists(left.core, right.core, (x = 0, y = 0) => order(x - y));
  if (core) return core;
  // A release is newer than what led to it.
  if (!left.preRelease || !right.preRelease) return order(Number(!left.preRelease) - Number(!right.preRelease));
  return compareLists(left.preRelease, right.preRelease, compareIdentifiers);
}

export const isNewer = (candidate: string, current: string): boolean => compareVersions(candidate, current) === 1;
