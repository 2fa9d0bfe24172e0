// Phone and Wi-Fi cameras, their pictures and alerts, and the credentials for streaming them.

import { randomUUID } from 'node:crypto';
import type { AlertSetting, Camera } from '../family';
import { ApiError, type Call, ownAccount, type Routes, text, visibleCamera } from './call';

/**
 * Phone and Wi-Fi cameras share one map in world.family.cameras, and the presence of ip tells them
 * apart. The small functions here take that kind as a flag or an ip value, and the routes choose
 * it by their path. Changing a camera needs ownership of its account, whereas pictures and alerts
 * need no more than the right to watch. Changes to the cameras are followed by world.tellCameras
 * for the account's audience; alert settings belong to the single user and are told to nobody.
 */
function list({ world, user }: Call, wifi: boolean) {
  return [...world.family.cameras.values()]
    .filter((camera) => Boolean(camera.ip) === wifi && world.family.mayWatch(user, camera))
    .map((camera) => world.family.cameraRecord(user, camera));
}

/**
 * Without ip the result is a phone camera. Ownership is checked before the name, so a stranger
 * gets 403 or 404 rather than a hint about the name.
 */
function add(call: Call, ip?: Camera['ip']) {
  const { world, user, body } = call;
  const account = ownAccount(call).id;
  const name = text(body.name);
  if (!name) throw new ApiError(400, 'Please give the camera a name.');
  const camera: Camera = { id: randomUUID(), name, account, preview: '', ip };
  world.family.cameras.set(camera.id, camera);
  world.tellCameras(world.audience(account));
  return world.family.cameraRecord(user, camera);
}

/** The camera of the path, when it is one of that account and kind. */
function ownCamera(call: Call, wifi: boolean): Camera {
  const account = ownAccount(call);
  const camera = call.world.family.cameras.get(call.params.camera ?? '');
  // A camera that doesn't exist has the account undefined and fails the first comparison. A camera
  // of the wrong kind gets the same 404, so the phone route can't delete a Wi-Fi camera.
  if (camera?.account !== account.id || Boolean(camera.ip) !== wifi) {
    throw new ApiError(404, 'This camera does not exist.');
  }
  return camera;
}

function remove(call: Call, wifi: boolean) {
  const camera = ownCamera(call, wifi);
  call.world.family.cameras.delete(camera.id);
  // The audience is asked for by account, so it can still be read once the camera is gone.
  call.world.tellCameras(call.world.audience(camera.account));
  return {};
}

function changeAlerts(call: Call, changes: Partial<AlertSetting>): AlertSetting {
  const { id } = visibleCamera(call);
  const quiet: AlertSetting = { camera: id, cry: 'normal', noise: 'off', snoozedUntil: null };
  // Later spreads win: defaults, then what the user had, then the change. With cry 'critical'
  // stored, a snooze sets snoozedUntil and leaves cry at 'critical'.
  const setting = { ...quiet, ...call.user.alerts.get(id), ...changes };
  call.user.alerts.set(id, setting);
  return setting;
}

export const cameraRoutes: Routes<Call> = {
  'GET /user/cameras': (call) => list(call, false),
  'POST /account/:account/camera': (call) => add(call),
  'DELETE /account/:account/camera/:camera': (call) => remove(call, false),

  // The account of the path is the user's own, even when the camera belongs to another family.
  'POST /account/:account/camera/:camera/preview': (call) => {
    const camera = visibleCamera(call);
    // A JSON or form body leaves bytes unset and ends here.
    if (!call.bytes) throw new ApiError(400, 'A picture was expected.');
    // With thumbnails off the picture is dropped, yet the call still succeeds. The setting is that
    // of the camera's account, not of the one in the path.
    if (call.world.family.accounts.get(camera.account)?.thumbnailsEnabled) {
      camera.preview = `data:${call.type};base64,${call.bytes.toString('base64')}`;
      call.world.tellCameras(call.world.audience(camera.account));
    }
    return {};
  },

  'GET /user/ip-cameras': (call) => list(call, true),
  'POST /account/:account/ip-camera': (call) => {
    const { name, ...details } = call.body;
    const sharedWithMembers = details.sharedWithMembers === true;
    // The fixed fields come after the spread, so a request can't set relayOnline or relayLabel
    // itself. The name is left out of details because add() reads it from the body.
    return add(call, { ...details, sharedWithMembers, relayOnline: false, relayLabel: null });
  },
  'PATCH /account/:account/ip-camera/:camera': (call) => {
    const { world, user, body } = call;
    const camera = ownCamera(call, true);
    const before = world.audience(camera.account);
    // An empty or missing name keeps the old one, so sharing can be changed alone.
    if (text(body.name)) camera.name = text(body.name);
    if (camera.ip && typeof body.sharedWithMembers === 'boolean') camera.ip.sharedWithMembers = body.sharedWithMembers;
    world.tellCameras(before);
    return world.family.cameraRecord(user, camera);
  },
  'DELETE /account/:account/ip-camera/:camera': (call) => remove(call, true),

  'GET /user/noise-alerts': ({ user }) => [...user.alerts.values()],
  'PUT /user/cameras/:camera/noise-alerts': (call) => {
    const { cry, noise } = call.body;
    // Both fields are required, since a missing one becomes '' and is in neither list. 'critical'
    // exists for cry but not for noise.
    const known = ['off', 'normal', 'critical'].includes(text(cry)) && ['off', 'normal'].includes(text(noise));
    if (!known) throw new ApiError(400, 'There is no such alert.');
    return changeAlerts(call, { cry, noise } as Partial<AlertSetting>);
  },
  'PUT /user/cameras/:camera/alert-snooze': (call) => {
    const minutes = Number(call.body.minutes);
    // Written as a negation so that NaN, from a missing or non-numeric value, is refused as well;
    // minutes <= 0 would let it through. For 30 minutes the snooze ends 1,800,000 ms from now.
    if (!(minutes > 0)) throw new ApiError(400, 'For how long?');
    const snoozedUntil = new Date(Date.now() + minutes * 60_000).toISOString();
    return { snoozedUntil: changeAlerts(call, { snoozedUntil }).snoozedUntil };
  },
  'DELETE /user/cameras/:camera/alert-snooze': (call) => {
    changeAlerts(call, { snoozedUntil: null });
    return {};
  },

  'GET /auth/turn-credentials': ({ world: { switches } }) => {
    if (!switches.turn) throw new ApiError(403, 'There are no credentials for you.');
    // A null quota becomes undefined, which JSON leaves out.
    return { ...switches.turn, quota: switches.relayQuota ?? undefined };
  },
};
