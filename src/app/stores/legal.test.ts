/*
 * Drives the legal store through checks, acceptances and dismissed notices, with canned answers in
 * place of the account service. Tests set `status` and `accept`, then compare `requests`, the
 * ordered log of calls, with what the store holds afterwards. The handler reads both variables
 * when a request arrives, so an answer can be changed between two calls. Several tests hold an
 * answer back or slip a second call into a running one, since the order of answers decides what
 * the store may keep.
 */
import { createPinia, setActivePinia } from 'pinia';
import { beforeEach, expect, test, vi } from 'vitest';
import { type Answer, answerRequests } from '../../../test/stand-ins/account-api';
import { httpClient } from '../services/httpClient';
import { fetchLegalDocument } from '../services/legalApi';
import { endSessionGeneration } from '../services/sessionGeneration';
import { useLegalStore } from './legal';

const CHECK = 'GET /legal/status';
const ACCEPT = 'POST /legal/accept';
const documents = [
  { id: 'terms', version: '2' },
  { id: 'privacy', version: '5' },
];
/**
 * Left undefined, it makes the status request fail; the test of the failed check relies on that.
 */
let status: Answer | undefined;
let accept: (document: string) => Answer | Promise<Answer>;
let requests: string[];

beforeEach(() => {
  // Only the date is faked: `setSystemTime` can move the ten-minute limit while promises and real
  // timers run on as usual.
  vi.useFakeTimers({ toFake: ['Date'] });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  setActivePinia(createPinia());
  status = { data: { documents, required: [] } };
  accept = () => ({});
  requests = answerRequests(httpClient, (name, { data }) => {
    if (name === CHECK) return status;
    // Each text comes back as version 7, whichever version was asked for. That is how a text
    // fetched as "current" gets a number of its own.
    return name === ACCEPT ? accept(JSON.parse(data).document) : { data: { markdown: '#', lang: 'en', version: '7' } };
  });
});

test('asks at most every ten minutes, unless forced or while something must be accepted', async () => {
  const store = useLegalStore();
  expect(store.check(null)).toBeUndefined();
  // The second call finds the first still running for the same token and gets its promise, so even
  // a forced check adds no request.
  await Promise.all([store.check('token'), store.check('token', { force: true })]);
  expect(requests).toEqual([CHECK]);
  expect(store).toMatchObject({ documents, required: [], notices: [], gateOpen: false });

  // Nine minutes are less than the interval of 600,000 ms, so the unforced check returns
  // undefined.
  vi.setSystemTime(Date.now() + 540_000);
  expect(store.check('token')).toBeUndefined();
  status = { data: { documents, required: ['terms'] } };
  await store.check('token', { force: true });
  // Not forced and well within ten minutes, yet it asks: `required` holds terms, and an open gate
  // lifts the limit. This is the third request.
  await store.check('token');
  expect(requests).toHaveLength(3);
  expect(store.gateOpen).toBe(true);

  status = { data: { documents, required: [] } };
  // The gate is still open from the last answer, so this asks a fourth time, and its empty list
  // closes the gate.
  await store.check('token');
  vi.setSystemTime(Date.now() - 3_600_000); // by its owner or the network
  // Now `lastCheck` lies an hour in the future. Such a time must not count as recent, or checks
  // would stop until the clock caught up.
  await store.check('token');
  expect(requests).toHaveLength(5);
});

test('a failed check changes nothing and holds the next one back by nothing', async () => {
  const store = useLegalStore();
  status = undefined;
  await store.check('token');
  await store.check('token');
  expect(requests).toHaveLength(2);
  // Only an answer sets `lastCheck`. Had the failure set it too, the second check would have been
  // held back for ten minutes.
  expect(store.lastCheck).toBe(0);
});

test.each([
  ['reset', () => useLegalStore().resetState()],
  ['sign-out', endSessionGeneration],
])('an answer that comes after the %s fills nothing', async (_, end) => {
  const store = useLegalStore();
  status = { data: { documents, required: ['terms'] } };
  const check = store.check('token', { force: true });
  // Runs before the answer can arrive. The check remembered its generation and session when it
  // began, finds one of them changed, and drops the answer.
  end();
  await check;
  expect(store).toMatchObject({ documents: [], required: [], lastCheck: 0 });
});

test('accepts one document after the other, and asks again when a newer version applies', async () => {
  const store = useLegalStore();
  status = { data: { documents, required: ['terms', 'unknown', 'privacy'] } };
  await store.check('token');
  // Terms is recorded and leaves `required`; privacy then fails and ends the loop. The id
  // `unknown` has no record among the documents, so it is never posted and stays.
  accept = (document) => ({ status: document === 'privacy' ? 500 : 200 });
  expect(await store.acceptRequired('token')).toBe(false);
  expect(store).toMatchObject({ required: ['unknown', 'privacy'], acceptError: true, accepting: false });
  expect(requests).toEqual([CHECK, ACCEPT, ACCEPT]);

  // Only privacy is left to post. The 409 makes the store ask for the status again, which names
  // the three ids once more; the 500 before it caused no such check.
  accept = () => ({ status: 409 });
  expect(await store.acceptRequired('token')).toBe(false);
  expect(requests.slice(3)).toEqual([ACCEPT, CHECK]);
  expect(store).toMatchObject({ required: ['terms', 'unknown', 'privacy'], acceptError: true });

  // One without a record can't be shown, and so not be accepted: the server is asked what it means.
  accept = () => ({});
  // Both known documents are recorded, but `unknown` keeps the gate open, which leads to one
  // forced check. Its answer still lists three ids, so the result is false.
  expect(await store.acceptRequired('token')).toBe(false);
  expect(requests.slice(5)).toEqual([ACCEPT, ACCEPT, CHECK]);
  expect(store).toMatchObject({ gateOpen: true, acceptError: true });
  status = { data: { documents, required: [] } };
  // Terms and privacy are posted again, and the check for the leftover id now brings an empty
  // list, which makes the result true.
  expect(await store.acceptRequired('token')).toBe(true);
  expect(store).toMatchObject({ gateOpen: false, acceptError: false, accepting: false });
});

test('a status from before an acceptance does not ask for it again', async () => {
  const store = useLegalStore();
  status = { data: { documents, required: ['terms'] } };
  await store.check('token');
  // The promise below replaces this at once, so the test decides when the first status arrives.
  let answerLate = () => {};
  const old = status;
  const late = new Promise<Answer>((resolve) => {
    answerLate = () => resolve(old);
  });
  // The first check gets the late answer, which still requires terms; the repeated one gets the
  // empty list.
  const answers: (Answer | Promise<Answer>)[] = [late, { data: { documents, required: [] } }];
  requests = answerRequests(httpClient, (name) => (name === CHECK ? answers.shift() : {}));
  const check = store.check('token', { force: true });
  // Accepting terms empties `required`, so no further check is needed here, and the count of
  // acceptances moves on while the first check still waits.
  expect(await store.acceptRequired('token')).toBe(true);
  // The count differs from the one noted when the check began, so the old answer is thrown away
  // and the status is asked for again. Used as it stood, it would have reopened the gate.
  answerLate();
  await check;
  expect(store.gateOpen).toBe(false);
  expect(requests).toEqual([CHECK, ACCEPT, CHECK]);
});

test('notices go at once, whether or not that can be recorded', async () => {
  const store = useLegalStore();
  status = { data: { documents, notices: ['privacy', 'terms'] } };
  await store.check('token');
  accept = () => ({ status: 500 });
  const dismissal = store.dismissNotices('token');
  // Looked at before awaiting: the list is emptied before the first request is answered.
  expect(store.notices).toEqual([]);
  await dismissal;
  // Each notice handles its own failure, so the first 500 doesn't keep the second from being
  // posted.
  expect(requests).toEqual([CHECK, ACCEPT, ACCEPT]);
});

test('a status from before does not bring back a notice that was put away', async () => {
  const store = useLegalStore();
  status = { data: { documents, notices: ['privacy'] } };
  await store.check('token');
  const brought: string[][] = [];
  accept = async () => {
    // This check ends while the acceptance is still unanswered and uncounted, so its status is
    // taken as valid and puts the notice back. Once the acceptance is recorded, the store filters
    // the id out again.
    await store.check('token', { force: true });
    brought.push(store.notices);
    return {};
  };
  await store.dismissNotices('token');
  expect([brought, store.notices]).toEqual([[['privacy']], []]);
});

test('a text is fetched once, also under the version that "current" stood for, until another one is in force', async () => {
  const current = 'GET /legal/documents/terms/current?lang=en';
  for (const version of ['current', 'current', '7']) await fetchLegalDocument('terms', version, 'en');
  await fetchLegalDocument('terms', '7/8', 'de');
  // Four calls, two requests: "current" was answered as version 7, so asking for 7 needs no
  // request. The slash in 7/8 is escaped to stay within one path segment.
  expect(requests).toEqual([current, 'GET /legal/documents/terms/7%2F8?lang=de']);

  // A status that names version 7 leaves the kept text in use; one that names 8 makes "current" be
  // fetched anew. Both checks are forced because they come within ten minutes.
  for (const version of ['7', '8']) {
    status = { data: { documents: [{ id: 'terms', version }] } };
    await useLegalStore().check('token', { force: true });
    await fetchLegalDocument('terms', 'current', 'en');
  }
  expect(requests.slice(2)).toEqual([CHECK, CHECK, current]);
});
