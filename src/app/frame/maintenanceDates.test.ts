import { expect, test } from 'vitest';
import { formatMaintenanceRange, formatMaintenanceUntil } from './maintenanceDates';

const NOW = Date.parse('2027-03-10T22:00:00Z');
const plain = (text: string) => text.replace(/[\u2009\u202f]/g, ' ');

test.each([
  ['America/New_York', 'en', 'Wed, Mar 10, 5:00 – 9:00 PM EST', '9:00 PM EST'],
  ['Asia/Tokyo', 'en', 'Thu, Mar 11, 7:00 – 11:00 AM GMT+9', '11:00 AM GMT+9'],
  ['Europe/Berlin', 'de', 'Mi., 10. März, 23:00 MEZ – Do., 11. März, 03:00 MEZ', 'Do., 11. März, 03:00 MEZ'],
])('in %s, in the language %s: %s', (zone, language, range, until) => {
  const [start, end] = ['2027-03-10T22:00:00Z', '2027-03-11T02:00:00Z'];
  expect(plain(formatMaintenanceRange(start, end, language, zone))).toBe(range);
  expect(plain(formatMaintenanceUntil(end, language, NOW, zone))).toBe(until);
});
