import { AxiosError, CanceledError } from 'axios';
import { expect, test } from 'vitest';
import { isServerOrNetworkError, showApiErrorIfUnreachable } from './apiError';
import type { openDialog } from './dialogs';

const answered = (status: number) => Object.assign(new AxiosError('refused'), { response: { status } });

test.each([
  ['no error', undefined, false],
  ['a cancelled request', new CanceledError(), false],
  ['a lost network', new AxiosError('Network Error'), true],
  ['a plain error', new Error('bad'), false],
  ['a plain error with a status', Object.assign(new Error('busy'), { status: 503 }), true],
  ['status 499', answered(499), false],
  ['status 500', answered(500), true],
  ['status 599', answered(599), true],
  ['status 600', answered(600), false],
])('%s counts as unreachable: %s', (_, error, unreachable) => expect(isServerOrNetworkError(error)).toBe(unreachable));

test('one dialog at a time says so', () => {
  const closing: (() => void)[] = [];
  const open = ((options) => {
    closing.push(() => options.onClosed?.());
    return {};
  }) as typeof openDialog;
  const failure = answered(500);
  expect([1, 2].map(() => showApiErrorIfUnreachable(failure, open))).toEqual([true, false]);
  closing[0]?.();
  expect(showApiErrorIfUnreachable(answered(400), open)).toBe(false);
  expect(showApiErrorIfUnreachable(failure, open)).toBe(true);
  closing[1]?.();
});
