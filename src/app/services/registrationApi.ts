// Registration and the answers to invitations. Nobody needs a session for them.
import { apiBase } from '../config';
import { apiPath } from './accountApi';
import { httpClient } from './httpClient';

export interface NewUser {
  email: string;
  firstName: string;
  lastName: string;
  password: string;
}

export interface EmailCheck {
  exists: boolean;
  emailVerified: boolean;
  requiresVerification: boolean;
}

export interface Invitation {
  inviteeEmail: string;
  ownerEmail: string;
  /** The invited address has an account. */
  userExisted: boolean;
}

/** What the server tells the user. */
type Answer = { message?: string };

async function post<Result>(url: string, body: object): Promise<Result> {
  return (await httpClient.post<Result>(url, body)).data;
}

export const checkEmail = (email: string) => post<EmailCheck>(`${apiBase}/auth/check-email`, { email });

export const resendVerificationEmail = (email: string) =>
  post<Answer>(`${apiBase}/auth/resend-verification-email`, { email });

export const registerUser = (
  user: NewUser & { acceptedLegal: { document: string; version: string }[]; client: string },
) => post<Answer>(`${apiBase}/auth/register`, user);

/**
 * Where an invitation is read and answered: the link itself when it leads to the account API, else built from its
 * parts. Without the signature of its mail there is none.
 */
export function invitationUrl(inviteId: string, { fullUrl = '', signed = '' } = {}, base = apiBase) {
  if (URL.canParse(fullUrl)) {
    const link = new URL(fullUrl);
    if (link.origin === new URL(base).origin) return fullUrl;
    signed ||= link.searchParams.get('signed') ?? '';
  }
  return signed && `${base}${apiPath`/invite/${inviteId}`}?signed=${encodeURIComponent(signed)}`;
}

export const fetchInvitation = async (url: string) => (await httpClient.get<Invitation>(url)).data;

export const answerInvitation = async (url: string, accepted: boolean) =>
  (await httpClient.put<Answer>(url, { accepted })).data;

export const registerInvited = (url: string, user: NewUser & { inviteId: string }) => post<Answer>(url, user);
