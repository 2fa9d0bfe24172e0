import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  formatPaymentDate,
  normalizePlanType,
  type Plan,
  premiumPlanTitle,
  subscriptionRenewalText,
} from './planTexts';

const t = (key: string, values?: Record<string, unknown>) => [key, ...Object.values(values ?? {})].join(' ');

beforeEach(() => {
  vi.useFakeTimers({ now: Date.parse('2027-03-10T12:00:00Z') });
  vi.stubEnv('TZ', 'America/New_York');
});
afterEach(() => {
  vi.unstubAllEnvs();
});

test.each([
  ['ANNUAL', 'settings.premiumAnnual'],
  ['monthly', 'settings.premiumMonthly'],
  ['weekly', 'settings.premiumTier'],
])('a plan of the type %s is called %s', (subscriptionType, key) => {
  const plan = normalizePlanType({ subscriptionType: subscriptionType as 'annual' });
  expect(premiumPlanTitle(plan as Plan, t)).toBe(key);
});

test.each([
  [{ endDate: '2027-03-11' }, 'settings.renewsOn Mar 11, 2027'],
  [{ endDate: '2027-03-11T15:30:00Z' }, 'settings.renewsOn Mar 11, 2027, 10:30 AM EST'],
  [{ endDate: '2027-04-11T15:30:00Z' }, 'settings.renewsOn Apr 11, 2027'],
  [{ endDate: '2027-04-11', autoRenew: false }, 'settings.canceledAccessEnds Apr 11, 2027'],
  [{ endDate: '2027-04-11', autoRenew: false, campaign: 'spring' }, 'settings.complimentaryPremium'],
  [{ endDate: 'some day' }, 'settings.renewsOn some day'],
  [{}, ''],
])('%j: %s', (plan, text) => {
  expect(subscriptionRenewalText(normalizePlanType(plan) as Plan, t, 'en-US')).toBe(text);
});

test.each([
  ['2027-01-05', 'Jan 5, 2027'],
  ['2027-01-05T01:00:00Z', 'Jan 4, 2027, 8:00 PM EST'],
  ['unknown', 'unknown'],
  ['', ''],
])('a payment of %j was made on %j', (date, text) => {
  expect(formatPaymentDate(date, 'en-US')).toBe(text);
});
