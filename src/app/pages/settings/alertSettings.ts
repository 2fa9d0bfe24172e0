import { ref, shallowReactive } from 'vue';
import { dateStyle } from '../../../shared/i18n/date-style';
import {
  type AlertSetting,
  fetchAlertSettings,
  snoozeAlerts,
  unsnoozeAlerts,
  updateAlertSetting,
} from '../../services/alertSettingsApi';
import { describeFailure, isUnanswered } from '../../services/httpClient';

export type SoundMode = 'off' | 'cry' | 'any';
type Choice = Pick<AlertSetting, 'cry' | 'noise'>;

/** For a camera that the server has no setting of. */
export const DEFAULT_ALERT_SETTING: Choice = { cry: 'normal', noise: 'off' };

interface AlertSettingsOptions {
  getToken(): string | null;
  /** A change could not be saved. */
  onError(): void;
  getLocale(): string;
}

export function useAlertSettings({ getToken, onError, getLocale }: AlertSettingsOptions) {
  /** As the server has them, by camera. */
  const settings = shallowReactive(new Map<string, AlertSetting>());
  /** What the parent has chosen since, until the server has it or refuses it. */
  const choices = shallowReactive(new Map<string, Choice>());
  /** Cameras whose pause is being changed. */
  const pausing = shallowReactive(new Set<string>());
  const saving = new Set<string>();
  const loadState = ref<'loading' | 'ready' | 'error'>('loading');

  const settingOf = (camera: string): AlertSetting => ({
    camera,
    ...DEFAULT_ALERT_SETTING,
    ...settings.get(camera),
    ...choices.get(camera),
  });
  const merge = (camera: string, change: Partial<AlertSetting>) =>
    settings.set(camera, { camera, ...DEFAULT_ALERT_SETTING, ...settings.get(camera), ...change });

  async function loadAlertSettings(): Promise<void> {
    const token = getToken();
    if (!token) return;
    loadState.value = 'loading';
    try {
      const loaded = await fetchAlertSettings(token);
      settings.clear();
      for (const setting of loaded) if (setting?.camera) settings.set(setting.camera, setting);
      loadState.value = 'ready';
    } catch (error) {
      console.warn('Failed to load alert settings:', describeFailure(error));
      loadState.value = 'error';
    }
  }

  /** Without an answer the change may have worked, which the settings show once loaded anew. */
  async function tellFailure(error: unknown, isDone: () => boolean): Promise<void> {
    if (isUnanswered(error)) {
      await loadAlertSettings();
      if (isDone()) return;
    }
    onError();
  }

  function soundMode(camera: string): SoundMode {
    const { cry, noise } = settingOf(camera);
    if (noise === 'normal') return 'any';
    return cry && cry !== 'off' ? 'cry' : 'off';
  }
  const isAlarm = (camera: string): boolean => settingOf(camera).cry === 'critical';

  /** Shows the choice at once. Each camera's choices go out one after the other, so that the last one wins. */
  async function saveAlertSetting(camera: string, choice: Choice): Promise<void> {
    choices.set(camera, choice);
    if (saving.has(camera)) return;
    saving.add(camera);
    let failure: unknown;
    let last = choice;
    for (let next = choices.get(camera); next; next = choices.get(camera)) {
      last = next;
      try {
        merge(camera, { ...next, ...(await updateAlertSetting(getToken() ?? '', { camera, ...next })) });
        failure = undefined;
      } catch (error) {
        console.warn('Failed to save the alert settings:', describeFailure(error));
        failure = error;
      }
      if (choices.get(camera) === next) choices.delete(camera);
    }
    saving.delete(camera);
    const isSaved = () => settingOf(camera).cry === last.cry && settingOf(camera).noise === last.noise;
    if (failure) await tellFailure(failure, isSaved);
  }

  function setSoundMode(camera: string, mode: SoundMode): Promise<void> {
    const cry = isAlarm(camera) ? 'critical' : 'normal';
    return saveAlertSetting(camera, {
      cry: mode === 'off' ? 'off' : cry,
      noise: mode === 'any' ? 'normal' : 'off',
    });
  }
  const toggleAlarm = (camera: string, on: boolean): Promise<void> =>
    saveAlertSetting(camera, { cry: on ? 'critical' : 'normal', noise: settingOf(camera).noise });

  function snoozedUntil(camera: string): string | undefined {
    const end = settings.get(camera)?.snoozedUntil;
    return end && Date.parse(end) > Date.now() ? end : undefined;
  }
  function formatSnoozeTime(camera: string): string {
    const end = snoozedUntil(camera);
    return end
      ? new Date(end).toLocaleTimeString(...dateStyle(getLocale(), { hour: '2-digit', minute: '2-digit' }))
      : '';
  }

  async function changePause(
    camera: string,
    isPause: boolean,
    request: (token: string) => Promise<string | null>,
  ): Promise<void> {
    pausing.add(camera);
    try {
      merge(camera, { snoozedUntil: await request(getToken() ?? '') });
    } catch (error) {
      console.warn('Failed to change the pause of the alerts:', describeFailure(error));
      await tellFailure(error, () => Boolean(snoozedUntil(camera)) === isPause);
    } finally {
      pausing.delete(camera);
    }
  }
  const snooze = (camera: string) =>
    changePause(camera, true, async (token) => (await snoozeAlerts(token, camera)).snoozedUntil);
  const unsnooze = (camera: string) =>
    changePause(camera, false, async (token) => {
      await unsnoozeAlerts(token, camera);
      return null;
    });

  return {
    loadState,
    loadAlertSettings,
    soundMode,
    isAlarm,
    isPausing: (camera: string): boolean => pausing.has(camera),
    snoozedUntil,
    formatSnoozeTime,
    saveAlertSetting,
    setSoundMode,
    toggleAlarm,
    snooze,
    unsnooze,
  };
}
