import { apiPath, callApi } from './accountApi';

/** Which sounds at a camera raise an alert on the parents' phones. */
export interface AlertSetting {
  camera: string;
  cry: 'off' | 'normal' | 'critical';
  noise: 'off' | 'normal';
  /** No alerts until then. */
  snoozedUntil?: string | null;
}

export async function fetchAlertSettings(token: string): Promise<AlertSetting[]> {
  const settings = await callApi<AlertSetting[]>('GET', '/user/noise-alerts', { token });
  return Array.isArray(settings) ? settings : [];
}

export const updateAlertSetting = (token: string, { camera, cry, noise }: AlertSetting) =>
  callApi<AlertSetting>('PUT', apiPath`/user/cameras/${camera}/noise-alerts`, { token, data: { cry, noise } });

export const snoozeAlerts = (token: string, camera: string, minutes = 30) =>
  callApi<{ snoozedUntil: string }>('PUT', apiPath`/user/cameras/${camera}/alert-snooze`, { token, data: { minutes } });

export const unsnoozeAlerts = (token: string, camera: string) =>
  callApi('DELETE', apiPath`/user/cameras/${camera}/alert-snooze`, { token });
