import type { Account, Camera, User } from '../family';
import type { World } from '../world';

export interface OpenCall {
  world: World;
  apiBase: string;
  params: Record<string, string>;
  query: Record<string, string>;
  /** The JSON object or form that came, else an empty one. */
  body: Record<string, unknown>;
  /** A body of any other type. */
  bytes?: Buffer;
  type: string;
}

export interface Call extends OpenCall {
  user: User;
}

/** By "METHOD /path", where ':name' stands for a part of the path. What a route gives back is the JSON answer. */
export type Routes<C> = Record<string, (call: C) => unknown>;

export class ApiError extends Error {
  readonly status: number;
  constructor(status: number, message: string) {
    super(message);
    this.status = status;
  }
}

export const text = (value: unknown): string => (typeof value === 'string' ? value.trim() : '');
export const emailOf = (call: OpenCall): string => text(call.body.email).toLowerCase();

/** The account of the path, which only its owner may change. */
export function ownAccount({ world, params, user }: Call): Account {
  const account = world.family.accounts.get(params.account ?? '');
  if (!account) throw new ApiError(404, 'This account does not exist.');
  if (account.owner !== user.userid) throw new ApiError(403, 'Only the owner of the family can do this.');
  return account;
}

/** The camera of the path, when the user may watch it. */
export function visibleCamera({ world, params, user }: Call): Camera {
  const camera = world.family.cameras.get(params.camera ?? '');
  if (!camera || !world.family.mayWatch(user, camera)) throw new ApiError(404, 'This camera does not exist.');
  return camera;
}
