import { readdirSync, readFileSync } from 'node:fs';

const read = (path: string): string => {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return ''; // it has ended
  }
};

/** The command line of a process, with blanks between its words. */
export const commandOf = (id: number): string => read(`/proc/${id}/cmdline`).replaceAll('\0', ' ');

/** The process and all that it has started, directly or not. */
export function processesBelow(root: number): number[] {
  const children = new Map<number, number[]>();
  for (const id of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
    // The name before the fields may hold anything, also brackets.
    const parent = Number(read(`/proc/${id}/stat`).split(') ').at(-1)?.split(' ')[1]);
    children.set(parent, [...(children.get(parent) ?? []), Number(id)]);
  }
  const found = [root];
  for (const id of found) found.push(...(children.get(id) ?? []));
  return found;
}
