// The accounts, people and cameras that the services share. All of it is gone when the process ends.

import { randomUUID } from 'node:crypto';
import { roomPicture } from './pictures';
import { CRIB_DEVICE, CRIB_ID } from './relay-model';
import type { LegalId, Plan } from './switches';

export interface AlertSetting {
  camera: string;
  cry: 'off' | 'normal' | 'critical';
  noise: 'off' | 'normal';
  snoozedUntil: string | null;
}

export interface User {
  userid: string;
  /** The name in tokens; on purpose not the 'userid', so that nobody takes one for the other. */
  sub: string;
  /** The user's own account. */
  account: string;
  email: string;
  emailVerified: boolean;
  firstName: string;
  lastName: string;
  profileImage: string;
  alerts: Map<string, AlertSetting>;
  /** Where it differs from what all users have. */
  plan?: Plan;
  /** The version last accepted of each legal document. */
  accepted: Partial<Record<LegalId, string>>;
}

export interface Member {
  inviteId: string;
  /** Proves, in the link of the invitation, that its mail was received. */
  signed: string;
  email: string;
  status: 'accepted' | 'pending' | 'declined';
}

export interface Account {
  id: string;
  /** A 'userid'. */
  owner: string;
  thumbnailsEnabled: boolean;
  members: Member[];
}

export interface Camera {
  id: string;
  name: string;
  account: string;
  preview: string;
  /** What a Wi-Fi camera has besides; phone cameras have none. */
  ip?: { relayOnline: boolean; relayLabel: string | null; sharedWithMembers: boolean; [detail: string]: unknown };
}

export const ANN = 'u1';
export const BEN = 'u2';
const cameraId = (number: number) => `c0000000-0000-4000-8000-00000000000${number}`;
export const NURSERY = cameraId(1);
export const PLAYROOM = cameraId(2);
export const CRIB = CRIB_ID;
export const GRANDMAS_ROOM = cameraId(4);

export class Family {
  readonly users = new Map<string, User>();
  readonly accounts = new Map<string, Account>();
  readonly cameras = new Map<string, Camera>();
  readonly payments = [
    { paymentId: 'p2', paymentDate: '2026-06-01', amount: 49.99, paymentMethod: 'credit_card' },
    { paymentId: 'p1', paymentDate: '2025-06-01', amount: 0, paymentMethod: 'campaign', campaign: 'Welcome' },
  ];

  constructor() {
    this.addUser({ email: 'ann@example.org', firstName: 'Ann', lastName: 'Example' }, '1');
    const ben = this.addUser({ email: 'ben@example.org', firstName: 'Ben', lastName: 'Example' }, '2');
    for (const user of this.users.values()) user.emailVerified = true;
    this.invite(ben.account, 'ann@example.org').status = 'accepted';

    const cameras: Camera[] = [
      {
        id: NURSERY,
        name: 'Nursery',
        account: 'a1',
        preview: roomPicture({ wall: '#31456b', floor: '#5c4a3d', blanket: '#7fb2d6' }),
      },
      {
        id: PLAYROOM,
        name: 'Playroom',
        account: 'a1',
        preview: roomPicture({ wall: '#f2dfb4', floor: '#c59a6b', blanket: '#e58b7b', night: false }),
      },
      {
        id: CRIB,
        name: 'Crib',
        account: 'a1',
        preview: roomPicture({ wall: '#3b3b45', floor: '#55555f', blanket: '#8a8a99' }),
        ip: {
          relayOnline: true,
          relayLabel: 'Study PC',
          sharedWithMembers: true,
          deviceEndpoint: CRIB_DEVICE.endpoint,
          host: CRIB_DEVICE.host,
          onvifPort: CRIB_DEVICE.port,
        },
      },
      {
        id: GRANDMAS_ROOM,
        name: "Grandma's room",
        account: ben.account,
        preview: roomPicture({ wall: '#d8cfe6', floor: '#8e6f5a', blanket: '#b6d7a8', night: false }),
      },
    ];
    for (const camera of cameras) this.cameras.set(camera.id, camera);
  }

  /** Makes a user with an account of their own. */
  addUser(person: { email: string; firstName: string; lastName: string }, key: string = randomUUID()): User {
    const user: User = {
      ...person,
      userid: `u${key}`,
      sub: `sub-${key}`,
      account: `a${key}`,
      emailVerified: false,
      profileImage: '',
      alerts: new Map(),
      accepted: {},
    };
    this.users.set(user.userid, user);
    this.accounts.set(user.account, { id: user.account, owner: user.userid, thumbnailsEnabled: true, members: [] });
    return user;
  }

  /** Deletes the user with the own account, its cameras and the places in other families. */
  removeUser(user: User): void {
    this.users.delete(user.userid);
    this.accounts.delete(user.account);
    for (const camera of this.cameras.values()) {
      if (camera.account === user.account) this.cameras.delete(camera.id);
    }
    for (const account of this.accounts.values()) {
      account.members = account.members.filter((member) => member.email !== user.email);
    }
  }

  userByEmail(email: string): User | undefined {
    return [...this.users.values()].find((user) => user.email === email.trim().toLowerCase());
  }

  /** Adds a pending invitation, in place of an earlier one for the same address. */
  invite(account: string, email: string): Member {
    const members = this.accounts.get(account)?.members;
    if (!members) throw new Error(`No account is called ${account}`);
    const member: Member = { inviteId: randomUUID(), signed: randomUUID(), email, status: 'pending' };
    const earlier = members.findIndex((item) => item.email === email);
    members.splice(earlier < 0 ? members.length : earlier, 1, member);
    return member;
  }

  /** The accounts whose cameras the user may watch, the own one first. */
  accountsOf(user: User): Account[] {
    return [...this.accounts.values()]
      .filter((account) => this.belongs(user, account))
      .sort((one, other) => Number(other.owner === user.userid) - Number(one.owner === user.userid));
  }

  belongs(user: User, account: Account): boolean {
    return (
      account.owner === user.userid ||
      account.members.some((member) => member.email === user.email && member.status === 'accepted')
    );
  }

  mayWatch(user: User, camera: Camera): boolean {
    const account = this.accounts.get(camera.account);
    if (!account || !this.belongs(user, account)) return false;
    return account.owner === user.userid || camera.ip?.sharedWithMembers !== false;
  }

  /** The camera as the API shows it to the user. */
  cameraRecord(user: User, camera: Camera) {
    const account = this.accounts.get(camera.account);
    const owner = this.users.get(account?.owner ?? '');
    return {
      ...camera.ip,
      id: camera.id,
      name: camera.name,
      account: camera.account,
      ownerId: owner?.userid,
      ownerName: owner && fullName(owner),
      ownerEmail: owner?.email,
      isOwner: owner === user,
      preview: camera.preview,
      thumbnailsEnabled: account?.thumbnailsEnabled,
    };
  }
}

export const fullName = (user: User): string => `${user.firstName} ${user.lastName}`.trim();
