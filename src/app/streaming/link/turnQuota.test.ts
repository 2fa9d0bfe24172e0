import { expect, test } from 'vitest';
import { isNoRelayFailure, lookUpPremium, noRelayText, showNoRelayNotice } from './noTurn';
import {
  formatQuotaResetDate,
  formatRelayTime,
  hasRelayQuota,
  isRelayQuotaExhausted,
  type RelayQuota,
  relayQuotaUsageText,
} from './turnQuota';

const translate = (key: string, values?: Record<string, unknown>) =>
  [key.split('.').at(-1), ...Object.values(values ?? {})].join(' ');

test.each([
  [0, 'minutes 0'],
  [59, 'minutes 0'],
  [-10, 'minutes 0'],
  ['many', 'minutes 0'],
  [2_700, 'minutes 45'],
  [3_600, 'hours 1'],
  [5_400, 'hoursMinutes 1 30'],
])('%s seconds are "%s"', (seconds, expected) => expect(formatRelayTime(seconds, translate)).toBe(expected));

test.each([
  ['2030-07-01T00:30:00Z', 'en', 'July 1'],
  ['2030-07-01T00:30:00Z', 'es', '1 de julio'],
  ['2030-07-01T00:30:00Z', '', 'July 1'],
  ['2030-07-01T00:30:00Z', 'de', '1. Juli'],
  ['soon', 'en', ''],
  [undefined, 'en', ''],
])('the allowance that resets at %s reads in "%s" as "%s"', (date, locale, expected) =>
  expect(formatQuotaResetDate(date, locale)).toBe(expected),
);

// The server's numbers may come as texts.
const quotas: [string, RelayQuota | undefined, boolean, boolean][] = [
  ['none', undefined, false, false],
  ['a limit in text', { limitSeconds: '60' } as unknown as RelayQuota, true, false],
  ['no limit and no seconds', { limitSeconds: 0, exhausted: true }, false, false],
  ['all used', { limitSeconds: 60, exhausted: true }, true, true],
  ['unlimited', { unlimited: true, limitSeconds: 60, exhausted: true }, true, false],
];
test.each(quotas)('an allowance of %s', (_title, quota, shown, exhausted) => {
  expect([hasRelayQuota(quota), isRelayQuotaExhausted(quota)]).toEqual([shown, exhausted]);
});

test('the usage is told in time', () => {
  expect(relayQuotaUsageText({ unlimited: true }, translate)).toBe('unlimited');
  expect(relayQuotaUsageText({ usedSeconds: 600, limitSeconds: 7_200 }, translate)).toBe('usage minutes 10 hours 2');
});

const exhausted = { limitSeconds: 3_600, exhausted: true, resetsAt: '2030-07-01T00:00:00Z' };
test.each([
  [true, exhausted, 'textPremium'],
  [false, exhausted, 'exhaustedText hours 1 July 1'],
  [undefined, { limitSeconds: 3_600 }, 'text'],
])('a blocked network with the plan %s', (premium, quota, expected) =>
  expect(noRelayText(premium, quota, translate, 'en')).toBe(expected),
);

test.each([
  ['ERR_ICE_CONNECTION_FAILURE', false, false, true],
  ['ERR_CONNECTION_FAILURE', false, false, true],
  ['ERR_CONNECTION_FAILURE', false, true, false],
  ['ERR_ICE_CONNECTION_FAILURE', true, false, false],
  ['ERR_DATA_CHANNEL', false, false, false],
] as const)('%s with credentials %s after a connection %s: blocked %s', (code, credentials, wasConnected, expected) =>
  expect(isNoRelayFailure({ code, wasConnected }, credentials)).toBe(expected),
);

test('the plan is looked up once, and may stay unknown', async () => {
  const getUserSubscription = async (token: string) => {
    if (token === 'refused') throw new Error('no answer');
    return { isActive: true };
  };
  expect([
    await lookUpPremium({ subscription: { isActive: false }, getUserSubscription }, 'token'),
    await lookUpPremium({ subscription: null, getUserSubscription }, 'token'),
    await lookUpPremium({ subscription: null, getUserSubscription }, 'refused'),
    await lookUpPremium({ subscription: null, getUserSubscription }, null),
  ]).toEqual([false, true, undefined, undefined]);
});

test('only one notice shows at a time, whoever asks', () => {
  const opened: { title: string; text: string; onClosed(): void }[] = [];
  const open = (dialog: (typeof opened)[number]) => opened.push(dialog);
  let closed = 0;
  expect(showNoRelayNotice({ open: () => undefined })).toBe(false); // the kit is not there
  expect(showNoRelayNotice({ open, quota: exhausted, onClosed: () => (closed += 1) })).toBe(true);
  expect(showNoRelayNotice({ open, onClosed: () => (closed += 1) })).toBe(false);
  expect(opened).toMatchObject([{ title: 'Your network is blocking the video' }]);
  expect(opened[0]?.text).toMatch(/1 h .* July 1/);
  opened[0]?.onClosed();
  expect(closed).toBe(2);
  expect(showNoRelayNotice({ open, premium: true })).toBe(true);
  opened[1]?.onClosed();
});
