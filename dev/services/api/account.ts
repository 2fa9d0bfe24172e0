// The signed-in user: profile, plan, family members and settings.

import { fullName, type Member } from '../family';
import { ApiError, type Call, emailOf, ownAccount, type Routes, text } from './call';

/**
 * Handlers for the family, its settings and the user's own profile, all working directly on the
 * objects kept in world.family. Routes that manage a family pass through ownAccount, which admits
 * the owner alone, while leaving a family is for those who don't own it. Changes that affect who
 * sees which cameras end in world.tellCameras. Where people drop out, the audience is read before
 * the change, because they could not be found through the family afterwards. Invitations are
 * created or found first and then mailed by one shared function.
 */
function mailInvitation({ world, apiBase, user }: Call, { email, inviteId, signed }: Member): void {
  world.mail(email, `${fullName(user)} invites you to the family: ${apiBase}/invite/${inviteId}?signed=${signed}`);
}

/**
 * A plan of the user's own wins; the switch supplies one for users without it.
 */
const planOf = ({ world, user }: Call) => user.plan ?? world.switches.plan;

export const accountRoutes: Routes<Call> = {
  'PUT /account/:account/invite-user': (call) => {
    const { world, user } = call;
    const account = ownAccount(call);
    const email = emailOf(call);
    if (!/^\S+@\S+$/.test(email)) throw new ApiError(400, 'Please enter a valid email address.');
    if (email === user.email) throw new ApiError(400, 'You already belong to your own family.');
    // A pending or declined entry passes this check and is invited again.
    const known = account.members.find((member) => member.email === email);
    if (known?.status === 'accepted') throw new ApiError(400, 'This person already belongs to the family.');
    const limit = planOf(call).isActive ? 5 : 1;
    // Pending and declined entries count too. With an inactive plan and one entry in the list, a
    // second address is refused, but the first can be invited again because it is known.
    if (!known && account.members.length >= limit) {
      throw new ApiError(400, `User limit reached: your plan allows ${limit}.`);
    }
    mailInvitation(call, world.family.invite(account.id, email));
    return {};
  },

  'PATCH /invite/:invite': (call) => {
    const { world, user, params } = call;
    // The search covers just the account named by user.account, so an inviteId from another family
    // ends in 404.
    const members = world.family.accounts.get(user.account)?.members;
    const member = members?.find(({ inviteId }) => inviteId === params.invite);
    if (!member) throw new ApiError(404, 'This invitation does not exist.');
    // An accepted member keeps that status even though the mail goes out again.
    if (member.status === 'declined') member.status = 'pending';
    mailInvitation(call, member);
    return {};
  },

  'GET /account/:account/members': (call) =>
    ownAccount(call).members.map(({ email, status, inviteId }) => {
      const person = call.world.family.userByEmail(email);
      return {
        userid: person?.userid ?? inviteId, // those without an account are told apart, too
        name: person ? fullName(person) : '',
        email,
        invitationStatus: status,
        inviteId,
      };
    }),

  'DELETE /account/:account/members/:member': (call) => {
    const { world, params } = call;
    const account = ownAccount(call);
    const before = world.audience(account.id);
    // The path may carry a userid or an inviteId, just as the member list hands out either as
    // userid. If no user has this id, email is undefined, equals no member's address, and the
    // inviteId alone decides.
    const email = world.family.users.get(params.member ?? '')?.email;
    account.members = account.members.filter((item) => item.email !== email && item.inviteId !== params.member);
    world.tellCameras(before);
    return {};
  },

  'GET /user/accounts': ({ world, user }) =>
    world.family.accountsOf(user).map(({ id, owner }) => {
      const person = world.family.users.get(owner);
      return { accountId: id, ownerId: owner, ownerName: person && fullName(person), ownerEmail: person?.email };
    }),

  'DELETE /account/:account/user': ({ world, user, params }) => {
    const account = world.family.accounts.get(params.account ?? '');
    // An owner can't leave, as the account would lose the person ownAccount asks for. An unknown
    // account gets the same answer.
    if (!account || account.owner === user.userid) throw new ApiError(400, 'You can only leave other families.');
    const before = world.audience(account.id);
    account.members = account.members.filter(({ email }) => email !== user.email);
    world.tellCameras(before);
    return {};
  },

  'GET /user/subscription': planOf,
  'GET /user/payment-history': ({ world }) => world.family.payments,
  'GET /user/relay-quota': ({ world }) => {
    if (!world.switches.relayQuota) throw new ApiError(404, 'There is no relay allowance.');
    return world.switches.relayQuota;
  },

  'GET /account/:account/settings': (call) => ({ thumbnailsEnabled: ownAccount(call).thumbnailsEnabled }),
  'PUT /account/:account/settings': (call) => {
    const account = ownAccount(call);
    // Anything but the boolean true switches thumbnails off, a missing field or the string 'true'
    // included.
    account.thumbnailsEnabled = call.body.thumbnailsEnabled === true;
    // Pictures already stored are wiped on switching off; the preview route stores no new ones
    // until the setting is on again.
    for (const camera of call.world.family.cameras.values()) {
      if (camera.account === account.id && !account.thumbnailsEnabled) camera.preview = '';
    }
    call.world.tellCameras(call.world.audience(account.id));
    return { thumbnailsEnabled: account.thumbnailsEnabled };
  },

  'GET /user/profile': ({ user: { firstName, lastName, profileImage, email } }) => ({
    firstName,
    lastName,
    profileImage,
    email,
  }),
  'POST /user/profile': ({ user, body }) => {
    user.firstName = text(body.firstName);
    user.lastName = text(body.lastName);
    user.profileImage = text(body.profileImage);
    return {};
  },

  'DELETE /user/account': ({ world, user }) => {
    // One audience for each family the user can see, collected before removeUser takes the user
    // out of them.
    const before = world.family.accountsOf(user).map(({ id }) => world.audience(id));
    world.family.removeUser(user);
    world.tellCameras(...before);
    return {};
  },

  'POST /user/bug-report': ({ body }) => {
    if (!body.subject || !body.description) throw new ApiError(400, 'Please describe the problem.');
    return {};
  },
};
