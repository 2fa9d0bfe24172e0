import { expect, test } from 'vitest';
import { isStrongPassword, isValidEmail, isValidName } from './validators';

test.each([
  ['ann@example.org', true],
  ['.a..n.@mail.example.org', true],
  ['ann@example', false],
  ['ann@example..org', false],
  ['ann@.example.org', false],
  ['ann@example.org.', false],
  ['an n@example.org', false],
  ['ann@example.org\n', false],
  ['ann@ben@example.org', false],
  [undefined, false],
])('the e-mail address %j is valid: %s', (value, valid) => expect(isValidEmail(value)).toBe(valid));

test.each([
  ['Ann', true],
  ['中', true],
  ['a1', true],
  ['A 12', false],
  ['Anna 1 2 3', true],
  ['٣٤', false],
  ['a12', false],
  ['𝒜1', true],
  ['', false],
  ['  ', false],
  ['?!', false],
  [7, false],
])('the name %j is valid: %s', (value, valid) => expect(isValidName(value)).toBe(valid));

test.each([
  ['Abcdefgh1234', false],
  ['Abcdefgh123_', false],
  ['Abcdefgh123!', true],
  ['Abcdefgh12!', false],
  ['Abcdefgh123é', true],
  ['abcdefgh123!', false],
  [null, false],
])('the password %j is strong: %s', (value, strong) => expect(isStrongPassword(value)).toBe(strong));
