import type { RelayCameraStatus, RelayMethod, RelayParams, RelayResult } from '../../shared/relay-status';
import { getDesktopBridge } from '../platform/bridge';

type Bridge = ReturnType<typeof getDesktopBridge>;
export type Relay = NonNullable<Bridge>['relay'];

/** Asks this computer's relay service. A failure's message is for people. */
export async function callRelay<Name extends RelayMethod>(
  method: Name,
  params?: RelayParams<Name>,
  relay: Pick<Relay, 'call'> | undefined = getDesktopBridge()?.relay,
): Promise<RelayResult<Name>> {
  if (!relay) throw new Error();
  return (await relay.call(method, params)) as RelayResult<Name>;
}

/** The cameras that this computer's relay service knows; none while it doesn't run, or the bridge can't ask it. */
export async function listRelayCameras(bridge: Bridge = getDesktopBridge()): Promise<RelayCameraStatus[]> {
  try {
    return (await bridge?.relay.status())?.cameras ?? [];
  } catch {
    return [];
  }
}

const findRelayCamera = async (cameraId: string, bridge: Bridge): Promise<RelayCameraStatus | undefined> =>
  (await listRelayCameras(bridge)).find(({ id }) => id === cameraId);

export const isCameraOnLocalRelay = async (cameraId: string, bridge = getDesktopBridge()): Promise<boolean> =>
  Boolean(await findRelayCamera(cameraId, bridge));

/** Gives the relay service the password for talking through the camera's own speaker. The message is for people. */
export async function saveTapoPassword(
  cameraId: string,
  password: string,
  bridge = getDesktopBridge(),
): Promise<{ result: 'saved' | 'refused' | 'error'; message?: string }> {
  try {
    await callRelay('setTapoPassword', { camera: cameraId, password }, bridge?.relay);
    return { result: 'saved' };
  } catch (error) {
    const camera = await findRelayCamera(cameraId, bridge);
    if (camera?.tapo?.password === 'refused') return { result: 'refused' };
    return { result: 'error', message: (error as Error).message };
  }
}
