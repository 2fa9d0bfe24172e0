import { expect, test } from 'vitest';
import { windowI18n } from '../i18n';
import { dialogHtml } from './html';

test.each([
  ['de', 'Success<br/>now & then', 'Success<br/>now &amp; then'],
  ['he', 'Success<br/>now & then', '<bdi>Success</bdi><br/><bdi>now &amp; then</bdi>'],
  ['he', 'שלום<br/>Please sign in.', 'שלום<br/><bdi>Please sign in.</bdi>'],
  ['he', 'Tapo: <b>שלום</b>.', 'Tapo: &lt;b&gt;שלום&lt;/b&gt;.'],
])('in %s a dialog shows "%s" as %s', (language, text, html) => {
  windowI18n.global.locale.value = language as 'en';
  expect(dialogHtml(text)).toBe(html);
});
