import { expect, test, vi } from 'vitest';
import { devicePlugin } from '../platform/devicePlugin';
import { detectLanguage } from './detectLanguage';

test.each([
  [['nb-NO', 'de-DE'], 'de'],
  [['pt-BR'], 'pt'],
  [['zh-TW'], 'zh-HK'],
  [['zh-HK', 'en'], 'zh-HK'],
  [['zh-SG'], 'zh-CN'],
  [['nb-NO'], 'en'],
  [[], 'en'],
])('a web view in %j starts in %s', async (languages, expected) => {
  const view = { language: languages[0], languages };
  const device = { getLanguageCode: () => devicePlugin.getLanguageCode(view) };
  expect(await detectLanguage({ device, view })).toBe(expected);
});

test('the device answers without its region, and its failure does not matter', async () => {
  expect(await devicePlugin.getLanguageCode({ language: 'zh-HK' })).toEqual({ value: 'zh' });
  expect(await devicePlugin.getLanguageCode({})).toEqual({ value: 'en' });
  const debug = vi.spyOn(console, 'debug').mockImplementation(() => {});
  const device = { getLanguageCode: () => Promise.reject(new Error('no device')) };
  expect(await detectLanguage({ device, view: { language: 'de-AT' } })).toBe('de');
  expect(debug).toHaveBeenCalledOnce();
  debug.mockRestore();
});
