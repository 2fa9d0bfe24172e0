import type { AxiosRequestConfig } from 'axios';
import { objectsOf } from '../../shared/plain-object';
import { apiBase } from '../config';
import { httpClient, isUnanswered } from './httpClient';
import { deletingAccount, removing } from './removals';

/** A record of the server, of which this app reads only some fields. */
export type ServerRecord = Record<string, unknown>;

export interface UserProfile {
  firstName?: string;
  lastName?: string;
  profileImage?: string | null;
  email?: string;
}

/** The account's plan. */
export interface Subscription {
  isActive?: boolean;
  isGuest?: boolean;
  endDate?: string | null;
  autoRenew?: boolean;
  campaign?: string | null;
  subscriptionType?: 'annual' | 'monthly' | null;
}

export interface AccountMember {
  userid: string;
  name?: string;
  email?: string;
  invitationStatus?: 'accepted' | 'pending' | 'declined';
  inviteId?: string;
}

export interface UserAccount {
  accountId: string;
  ownerId: string;
  ownerName?: string;
  ownerEmail?: string;
}

export interface Payment {
  paymentId: string;
  paymentDate: string;
  amount: number;
  paymentMethod?: string;
  campaign?: string;
}

export interface AccountSettings {
  thumbnailsEnabled?: boolean;
}

/** The path of a resource; its parts come from the server and are encoded one by one. */
export const apiPath = (strings: TemplateStringsArray, ...parts: string[]): string =>
  String.raw({ raw: strings }, ...parts.map(encodeURIComponent));

/** The last deletion of the account, while nobody knows whether it was done. */
let unclearDeletion: object | undefined;

/** One request to the account API on the user's behalf; settles with the answer's body, in a list without odd entries. */
export async function callApi<Answer = unknown>(
  method: 'GET' | 'POST' | 'PUT' | 'PATCH' | 'DELETE',
  path: string,
  { token, ...options }: AxiosRequestConfig & { token: string },
): Promise<Answer> {
  const headers = { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json', ...options.headers };
  const unclear = unclearDeletion;
  const { data } = await httpClient.request<Answer>({ ...options, method, url: apiBase + path, headers });
  if (unclear === unclearDeletion) unclearDeletion = undefined; // who gets an answer has an account
  return Array.isArray(data) ? (objectsOf(data) as Answer) : data;
}

export const fetchAccountMembers = ({ token, accountId }: { token: string; accountId: string }) =>
  callApi<AccountMember[]>('GET', apiPath`/account/${accountId}/members`, { token });

export const removeAccountMember = (member: { token: string; accountId: string; userid: string }) =>
  callApi('DELETE', apiPath`/account/${member.accountId}/members/${member.userid}`, { token: member.token });

export const fetchUserAccounts = (token: string) => callApi<UserAccount[]>('GET', '/user/accounts', { token });

export const leaveSharedAccount = (token: string, accountId: string) =>
  removing(accountId, callApi('DELETE', apiPath`/account/${accountId}/user`, { token }));

export const fetchSubscription = (token: string) => callApi<Subscription>('GET', '/user/subscription', { token });

export const fetchPaymentHistory = (token: string) => callApi<Payment[]>('GET', '/user/payment-history', { token });

export const deleteUserAccount = (token: string) =>
  deletingAccount(callApi('DELETE', '/user/account', { token })).catch((error) => {
    if (isUnanswered(error)) unclearDeletion = {};
    throw error;
  });

/** Whether the deletion got no answer, and neither did anything since. */
export const isDeletionUnclear = (): boolean => unclearDeletion !== undefined;

export const inviteUserRequest = ({ email, token, account }: { email: string; token: string; account: string }) =>
  callApi('PUT', apiPath`/account/${account}/invite-user`, { token, data: { email } });

export const resendInvite = (token: string, inviteId: string) =>
  callApi('PATCH', apiPath`/invite/${inviteId}`, { token, data: {} });

export const sendBugReport = (token: string, form: FormData) =>
  callApi('POST', '/user/bug-report', {
    token,
    data: form,
    headers: { 'Content-Type': 'multipart/form-data' },
  });

export const fetchUserProfile = (token: string) => callApi<UserProfile>('GET', '/user/profile', { token });

export const saveUserProfile = (token: string, profile: UserProfile) =>
  callApi('POST', '/user/profile', { token, data: profile });

export const fetchAccountSettings = ({ token, accountId }: { token: string; accountId: string }) =>
  callApi<AccountSettings>('GET', apiPath`/account/${accountId}/settings`, { token });

export const saveAccountSettings = (change: { token: string; accountId: string; settings: AccountSettings }) =>
  callApi<AccountSettings>('PUT', apiPath`/account/${change.accountId}/settings`, {
    token: change.token,
    data: change.settings,
  });
