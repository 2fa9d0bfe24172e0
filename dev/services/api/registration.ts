// New users: registration and the answers to invitations. Nobody is signed in here.

import type { Account, Member } from '../family';
import type { LegalId } from '../switches';
import { ApiError, emailOf, type OpenCall, type Routes, text } from './call';

/**
 * Users come into being here in two ways: by registering with an address of their own, or through
 * an invitation, whose address is then used. Both go through register(), which checks the fields,
 * refuses a taken address and records the legal versions accepted on the form. The invitation
 * routes first call findInvitation(), where the id and the signed value of the link take the place
 * of a sign-in. Answers to invitations then change the member's status and tell the cameras.
 */
function register(call: OpenCall, email: string) {
  const { world, body } = call;
  const [firstName, lastName] = [text(body.firstName), text(body.lastName)];
  if (!email.includes('@') || !firstName || !lastName || !body.password) {
    throw new ApiError(400, 'Please fill in all fields.');
  }
  if (world.family.userByEmail(email)) throw new ApiError(409, 'An account with this email already exists.');
  const user = world.family.addUser({ email, firstName, lastName });
  for (const { document, version } of (body.acceptedLegal ?? []) as { document: LegalId; version: string }[]) {
    user.accepted[document] = version;
  }
  return user;
}

/** The invitation of the path, for those who hold the link of its mail. */
function findInvitation({ world, params, query }: OpenCall): { account: Account; member: Member } {
  for (const account of world.family.accounts.values()) {
    const member = account.members.find(({ inviteId }) => inviteId === params.invite);
    // Both values must match; a wrong signed value ends in the same 404 as an unknown id.
    if (member && member.signed === query.signed) return { account, member };
  }
  throw new ApiError(404, 'This invitation does not exist or was withdrawn.');
}

function answerInvitation({ world }: OpenCall, account: Account, member: Member, accepted: boolean): void {
  // The audience is read on both sides of the change, because the member may belong to just one of
  // them: someone who accepts appears in the later one, someone who withdraws an earlier yes in
  // the former.
  const before = world.audience(account.id);
  member.status = accepted ? 'accepted' : 'declined';
  world.tellCameras(before, world.audience(account.id));
}

export const registrationRoutes: Routes<OpenCall> = {
  'POST /auth/check-email': (call) => {
    const user = call.world.family.userByEmail(emailOf(call));
    // For an unknown address all three are false: undefined === false doesn't hold, so
    // verification is asked of existing users alone.
    return {
      exists: Boolean(user),
      emailVerified: Boolean(user?.emailVerified),
      requiresVerification: user?.emailVerified === false,
    };
  },

  'POST /auth/resend-verification-email': (call) => {
    call.world.mail(emailOf(call), 'Please confirm your email address by signing in.');
    return { message: 'We sent the email again. Please check your inbox.' };
  },

  'POST /auth/register': (call) => {
    const { email } = register(call, emailOf(call));
    call.world.mail(email, 'Welcome! Please confirm your email address by signing in.');
    return { message: 'Your account was created. Please confirm your email address.' };
  },

  'GET /invite/:invite': (call) => {
    const { account, member } = findInvitation(call);
    const { users } = call.world.family;
    return {
      inviteeEmail: member.email,
      ownerEmail: users.get(account.owner)?.email,
      userExisted: Boolean(call.world.family.userByEmail(member.email)),
    };
  },

  'PUT /invite/:invite': (call) => {
    const { account, member } = findInvitation(call);
    // Anything but the boolean true declines.
    const accepted = call.body.accepted === true;
    answerInvitation(call, account, member, accepted);
    return { message: accepted ? 'You can now watch the cameras of this family.' : 'You declined the invitation.' };
  },

  'POST /invite/:invite': (call) => {
    const { account, member } = findInvitation(call);
    // The address is the invitation's, whatever the body says. Registering comes before answering:
    // if it throws, for a missing field or an existing account, the invitation keeps its status
    // and can be tried again.
    register(call, member.email).emailVerified = true; // the link came by mail
    answerInvitation(call, account, member, true);
    return { message: 'Your account was created. Please sign in.' };
  },
};
