import { apiPath, callApi, type ServerRecord } from './accountApi';
import { removing } from './removals';

/** A camera as the server tells of it. */
export interface CameraRecord extends ServerRecord {
  id: string;
  name: string;
  account: string;
  /** Never empty: a placeholder stands in. */
  preview: string;
  ownerId?: string;
  ownerName?: string;
  ownerEmail?: string;
  isOwner?: boolean;
  thumbnailsEnabled?: boolean;
  /** Absent for phones and computers. */
  cameraType?: 'ip';
  /** A relay service passes the Wi-Fi camera's video on now. */
  relayOnline?: boolean;
  /** The computer whose relay service passes it on. */
  relayLabel?: string | null;
  sharedWithMembers?: boolean;
  /** Set in the list of the cameras that can be watched through a relay service. */
  relayed?: boolean;
}
export type CameraMap = Record<string, CameraRecord>;

const placeholder = `<svg xmlns="http://www.w3.org/2000/svg" width="160" height="90" viewBox="0 0 160 90">
<path fill="#2e063d" d="M0 0h160v90H0z"/>
<g fill="none" stroke="#b99ad0" stroke-width="4" stroke-linejoin="round">
<rect x="52" y="30" width="38" height="30" rx="7"/><path d="m90 42 16-9v24l-16-9z"/></g></svg>`;
export const noPreviewSvg = `data:image/svg+xml,${encodeURIComponent(placeholder)}`;

const byId = (cameras: CameraRecord[], extra?: Partial<CameraRecord>): CameraMap =>
  Object.fromEntries(
    cameras
      .filter(({ id }) => id)
      .map((camera) => [camera.id, { ...camera, ...extra, preview: camera.preview || noPreviewSvg }]),
  );

/** The Wi-Fi cameras that can be watched now, marked as such. */
export const relayedIpCameras = (cameras: CameraMap): CameraMap =>
  Object.fromEntries(
    Object.entries(cameras)
      .filter(([, camera]) => camera.relayOnline)
      .map(([id, camera]) => [id, { ...camera, relayed: true }]),
  );

interface Caller {
  token: string;
}
export interface CameraAddress extends Caller {
  account: string;
  cameraId: string;
}

export async function fetchCameras({ token }: Caller): Promise<CameraMap> {
  const answer = await callApi<CameraRecord[]>('GET', '/user/cameras', { token });
  if (!Array.isArray(answer)) throw new Error('The camera list could not be read');
  return byId(answer);
}

export async function fetchIpCameras({ token }: Caller): Promise<CameraMap> {
  const answer = await callApi<CameraRecord[]>('GET', '/user/ip-cameras', { token });
  return byId(Array.isArray(answer) ? answer : [], { cameraType: 'ip' });
}

export async function createCamera(camera: Caller & { account: string; cameraName: string }): Promise<CameraRecord> {
  const { token, account, cameraName } = camera;
  const data = { name: cameraName };
  return {
    ...(await callApi<CameraRecord>('POST', apiPath`/account/${account}/camera`, { token, data })),
    preview: noPreviewSvg,
  };
}

export const deleteCamera = ({ token, account, cameraId }: CameraAddress) =>
  removing(cameraId, callApi('DELETE', apiPath`/account/${account}/camera/${cameraId}`, { token }));

export const addIpCamera = ({ token, account, camera }: Caller & { account: string; camera: object }) =>
  callApi<CameraRecord>('POST', apiPath`/account/${account}/ip-camera`, { token, data: camera });

export const updateIpCamera = ({ token, account, cameraId, changes }: CameraAddress & { changes: object }) =>
  callApi<Partial<CameraRecord>>('PATCH', apiPath`/account/${account}/ip-camera/${cameraId}`, { token, data: changes });

export const deleteIpCamera = ({ token, account, cameraId }: CameraAddress) =>
  removing(cameraId, callApi('DELETE', apiPath`/account/${account}/ip-camera/${cameraId}`, { token }));
