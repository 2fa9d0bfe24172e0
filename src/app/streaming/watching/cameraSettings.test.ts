import { expect, test } from 'vitest';
import {
  type CameraSettingsChange,
  cameraSettingsMessage,
  hasSettingsToShow,
  parseCameraSettingsState,
  settingsSections,
} from './cameraSettings';

test.each<[object, string[]]>([
  [{}, []],
  [{ sides: ['front'], modes: ['lowLight'], styles: ['color', 'gray'] }, []],
  [{ sides: ['front', 'back'], torch: false }, ['camera', 'flashlight']],
  [{ modes: ['depth', 'lowLight'], mode: 'depth', styles: ['color', 'gray'] }, ['picture', 'style']],
])('%j offers %j', (fields, offered) => {
  const state = parseCameraSettingsState({ type: 'camera-settings-state', ...fields });
  const sections = Object.entries(settingsSections(state));
  expect(sections.filter(([, shown]) => shown).map(([name]) => name)).toEqual(offered);
  expect(hasSettingsToShow(state)).toBe(offered.length > 0);
});

test('offers nothing before the camera has told its settings', () => {
  expect(hasSettingsToShow(undefined)).toBe(false);
});

test.each([
  [{ torch: false }, { torch: false }],
  [{ torch: 'true' }, {}],
  [{ mode: 'depth', style: 'blue', zoom: 2 }, { mode: 'depth' }],
])('the change %j sends %j', (change, fields) => {
  expect(cameraSettingsMessage('a', change as CameraSettingsChange)).toEqual({
    type: 'camera-settings',
    camera: 'a',
    ...fields,
  });
});
