import { expect, test } from 'vitest';
import { APP_VERSION } from '../config';
import { legalClientTag } from '../platform/appInfo';
import { currentLegalVersion, currentLegalVersions, legalManifest } from '.';

test('names the versions that a new account accepts', () => {
  expect(currentLegalVersions()).toEqual([
    { document: 'terms', version: '2026-11-07' },
    { document: 'privacy', version: '2026-11-20' },
  ]);
  expect(currentLegalVersion('imprint')).toBeNull();
  expect([legalClientTag(), legalClientTag('1'.repeat(200)).length]).toEqual([`desktop/${APP_VERSION}`, 100]);
  for (const { current, versions } of legalManifest.documents) expect(versions.at(-1)?.version).toBe(current);
});
