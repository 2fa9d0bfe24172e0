import axios, { isCancel } from 'axios';
import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, test, vi } from 'vitest';
import { type Answer, answerRequests } from '../../../test/stand-ins/account-api';
import { apiBase } from '../config';
import { isServerOrNetworkError } from '../kit/apiError';
import { endSessionGeneration } from '../services/sessionGeneration';
import { useAuthStore } from './auth';
import { authorizeRequests } from './authorizedRequests';

let auth: ReturnType<typeof useAuthStore>;
let renewals: number;
/** The tokens that reached the service. */
let sent: unknown[];
let answer: (token: string) => Answer;

const signIn = (token: string, seconds: number) => {
  auth.token = token;
  auth.user = { exp: Date.now() / 1000 + seconds };
};
const request = (url = `${apiBase}/user/cameras`, method = 'GET') => {
  const client = axios.create();
  answerRequests(client, (_, { headers }) => {
    const token = String(headers.get('Authorization'));
    sent.push(token);
    return answer(token);
  });
  authorizeRequests(client);
  const send = () => client.request({ url, method, headers: { Authorization: 'Bearer stale' } });
  return { send, first: send() };
};

beforeEach(() => {
  setActivePinia(createPinia());
  auth = useAuthStore();
  renewals = 0;
  sent = [];
  answer = () => ({});
  vi.spyOn(auth, 'refreshTheToken').mockImplementation(async () => {
    renewals += 1;
    await new Promise((resolve) => setTimeout(resolve)); // the others ask meanwhile
    signIn(`new ${renewals}`, 300);
    return true;
  });
});

test('an expired token is renewed first, a good one goes out at once', async () => {
  signIn('old', -1);
  const { first, send } = request();
  await first;
  await send();
  expect([sent, renewals]).toEqual([['Bearer new 1', 'Bearer new 1'], 1]);
});

test("no request goes out while the session can't be renewed, and the service counts as out of reach", async () => {
  signIn('old', -1);
  vi.mocked(auth.refreshTheToken).mockResolvedValue(false);
  const error = await request().first.catch((reason: unknown) => reason);
  expect([isServerOrNetworkError(error), sent]).toEqual([true, []]);
});

test('what a user has asked for is not sent for the next one', async () => {
  signIn('old', -1);
  vi.mocked(auth.refreshTheToken).mockImplementation(async () => {
    endSessionGeneration();
    signIn('of another user', 300);
    return true;
  });
  const error = await request().first.catch((reason: unknown) => reason);
  expect([isCancel(error), sent]).toEqual([true, []]);
});

test('a page that shows for a moment before the sign-in asks for nothing', async () => {
  const error = await request().first.catch((reason: unknown) => reason);
  expect([isCancel(error), sent, renewals]).toEqual([true, [], 0]);
});

test('a token that the service refuses is renewed once, although it seems good', async () => {
  signIn('old', 300);
  answer = (token) => (token === 'Bearer old' ? { status: 401 } : {});
  const { first, send } = request();
  expect((await first).status).toBe(200);
  answer = () => ({ status: 401 });
  await expect(send()).rejects.toMatchObject({ status: 401 });
  expect([sent, renewals]).toEqual([['Bearer old', 'Bearer new 1', 'Bearer new 1'], 1]);
});

test('requests that are refused at the same time share the new token', async () => {
  signIn('old', 300);
  answer = (token) => (token === 'Bearer old' ? { status: 401 } : {});
  const { first, send } = request();
  const answers = await Promise.all([first, send(), send()]);
  expect([answers.map(({ status }) => status), renewals]).toEqual([[200, 200, 200], 1]);
});

test('a refused request is not sent again for the next user', async () => {
  signIn('old', 300);
  answer = () => {
    endSessionGeneration();
    signIn('of another user', 300);
    return { status: 401 };
  };
  await expect(request().first).rejects.toMatchObject({ status: 401 });
  expect(sent).toEqual(['Bearer old']);
});

test('other addresses get what their caller gives them', async () => {
  signIn('old', -1);
  await request('https://elsewhere.example/').first;
  expect(sent).toEqual(['Bearer stale']);
});
