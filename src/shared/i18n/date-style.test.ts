/*
 * Checks dateStyle through the platform's own date methods, with one language that keeps its month
 * names and three that get digits.
 */
import { expect, test } from 'vitest';
import { dateStyle } from './date-style';

test.each([
  ['de', '1. Juni 2027', '14:05'],
  ['az', '01.06.2027', '14:05'],
  ['hy', '01.06.2027', '14:05'],
  ['yi', '01.06.2027', '14:05'],
])('%s writes a day as %s', (language, day, time) => {
  // Months count from 0, so 5 is June. The moment is made and written in local time, so the time
  // zone doesn't matter.
  const moment = new Date(2027, 5, 1, 14, 5);
  const options = { year: 'numeric', month: 'long', day: 'numeric' } as const;
  expect(moment.toLocaleDateString(...dateStyle(language, options))).toBe(day);
  expect(moment.toLocaleTimeString(...dateStyle(language, { hour: '2-digit', minute: '2-digit' }))).toBe(time);
});
