/*
 * Checks one awkward text in both directions, escaped and then turned back.
 */
import { expect, test } from 'vitest';
import { escapeHtml, unescapeHtml } from './escape-html';

test('an escaped text breaks out of nothing, and comes back as it was', () => {
  // It already holds entities. Their `&` must be escaped too, else `&lt;` would come back as `<`.
  const text = `"><b title='R&D'>&lt;&#39;`;
  const html = escapeHtml(text);
  expect(html).toBe('&quot;&gt;&lt;b title=&#39;R&amp;D&#39;&gt;&amp;lt;&amp;#39;');
  expect(unescapeHtml(html)).toBe(text);
});
