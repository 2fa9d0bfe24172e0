import type { RelayCameraStatus } from '../../shared/relay-status';
import { getDesktopBridge } from '../platform/bridge';

/** As what this computer's relay service lists the camera. */
async function findRelayCamera(
  cameraId: string,
  bridge: ReturnType<typeof getDesktopBridge>,
): Promise<RelayCameraStatus | undefined> {
  try {
    return (await bridge?.relay?.status?.())?.cameras?.find(({ id }) => id === cameraId);
  } catch {
    return undefined;
  }
}

export const isCameraOnLocalRelay = async (cameraId: string, bridge = getDesktopBridge()): Promise<boolean> =>
  Boolean(await findRelayCamera(cameraId, bridge));

/** Gives the relay service the password with which it talks through the camera's own speaker. */
export async function saveTapoPassword(
  cameraId: string,
  password: string,
  bridge = getDesktopBridge(),
): Promise<'saved' | 'refused' | 'error'> {
  try {
    if (!bridge) return 'error';
    await bridge.relay.call('setTapoPassword', { camera: cameraId, password });
    return 'saved';
  } catch {
    const camera = await findRelayCamera(cameraId, bridge);
    return camera?.tapo?.password === 'refused' ? 'refused' : 'error';
  }
}
