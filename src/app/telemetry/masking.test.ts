import { expect, test } from 'vitest';
import { isKnownUiText, maskIdentifiers, maskPath } from './masking';

const UUID = '3F2504e0-4f89-11d3-9a0c-0305e82c3301';

test.each([
  [`cam-${UUID}`, 'cam-:id'],
  ['room123456 wide', 'room:id wide'],
  ['room12345', 'room12345'],
  ['for ann@mail.example', 'for :id'],
  ['key 0123456789abcdef', 'key :id'],
  [`${UUID}${UUID}`, ':id:id'],
  [null, ''],
  [42, '42'],
])('the identifiers of %s are masked: %s', (value, masked) => {
  expect(maskIdentifiers(value)).toBe(masked);
});

test.each([
  ['/ip-camera/abcdefghijklmnopqrstuvwx/edit/?tab=1', '/ip-camera/:id/edit/'],
  ['/ip-camera/abcdefghijklmnopqrstuvw/', '/ip-camera/abcdefghijklmnopqrstuvw/'],
  [`/cameras/${UUID}#live`, '/cameras/:id'],
  [' https://site.example/u/1234567 ', 'https://site.example/u/:id'],
  ['MailTo:ann@mail.example', 'mailto:'],
  ['data:text/plain,secret', 'data:'],
  ['monitor', 'monitor'],
  ['?code=1', ''],
  [undefined, ''],
])('the path %s is masked: %s', (href, masked) => {
  expect(maskPath(href)).toBe(masked);
});

test.each([
  ['Sign in', true],
  ['  Sign\n in ', true],
  ['Cámaras', true],
  ['Dormelo', true],
  ['', true],
  ["Anna's room", false],
  ['{step} of {total}', false],
  ['Kameras', false],
])('%j is one of the texts of the app: %s', (text, known) => {
  expect(isKnownUiText(text)).toBe(known);
});
