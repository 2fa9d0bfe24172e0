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

/** Gives the relay service the password with which it talks through the camera's own speaker. The message is for people. */
export async function saveTapoPassword(
  cameraId: string,
  password: string,
  bridge = getDesktopBridge(),
): Promise<{ result: 'saved' | 'refused' | 'error'; message?: string }> {
  try {
    if (!bridge) return { result: 'error' };
    await bridge.relay.call('setTapoPassword', { camera: cameraId, password });
    return { result: 'saved' };
  } catch (error) {
    const camera = await findRelayCamera(cameraId, bridge);
    if (camera?.tapo?.password === 'refused') return { result: 'refused' };
    return { result: 'error', message: (error as Error).message };
  }
}
