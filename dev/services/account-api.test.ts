import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { BEN, CRIB, GRANDMAS_ROOM, NURSERY, PLAYROOM, type Services, SignInBrowser, startServices } from './index';

let services: Services;
const tokens = { ann: '', ben: '' };
beforeAll(async () => {
  services = await startServices();
  tokens.ann = await services.issueToken();
  tokens.ben = await services.issueToken(BEN);
});
beforeEach(() => services.reset());
afterAll(() => services.close());

type Caller = keyof typeof tokens | 'nobody';
async function call(name: string, body?: unknown, caller: Caller = 'ann') {
  const [method, path] = name.split(' ');
  const json = body !== undefined && !(body instanceof FormData) && !(body instanceof Blob);
  const answer = await fetch(services.addresses.apiBase + path, {
    method,
    headers: {
      ...(caller !== 'nobody' && { Authorization: `Bearer ${tokens[caller]}` }),
      ...(json && { 'Content-Type': 'application/json' }),
      'X-App-Version': '0.2.23+21',
      Origin: 'dormelo-desktop://app',
    },
    body: json ? JSON.stringify(body) : (body as FormData | Blob | undefined),
  });
  const text = await answer.text();
  return { status: answer.status, body: text && JSON.parse(text), headers: answer.headers };
}
const names = async (caller: Caller = 'ann') =>
  (await call('GET /user/cameras', undefined, caller)).body.map(({ name }: { name: string }) => name);

const bugReport = new FormData();
bugReport.append('subject', 'No sound');
bugReport.append('description', 'Since today');
bugReport.append('screenshot1', new File(['png'], 'one.png', { type: 'image/png' }));
const owner = { account: 'a1', ownerId: 'u1', ownerName: 'Ann Example', ownerEmail: 'ann@example.org', isOwner: true };

test.each<[call: string, body: unknown, answer: unknown]>([
  ['GET /app/config', undefined, { updateRequired: false, flags: { 'client-telemetry': true } }],
  ['GET /maintenance/banner?v=0', undefined, { version: 0, banner: null }],
  ['GET /legal/status', undefined, { documents: [{ id: 'terms' }, { id: 'privacy' }], required: [], notices: [] }],
  ['GET /legal/documents/terms/current?lang=de', undefined, { version: '2026-11-07', lang: 'de' }],
  ['POST /auth/check-email', { email: 'Ann@example.org' }, { exists: true, requiresVerification: false }],
  ['POST /auth/resend-verification-email', { email: 'new@example.org' }, { message: expect.any(String) }],
  [
    'GET /user/accounts',
    undefined,
    [{ accountId: 'a1' }, { accountId: 'a2', ownerId: 'u2', ownerName: 'Ben Example' }],
  ],
  ['GET /user/subscription', undefined, { isActive: true, isGuest: false }],
  ['GET /user/payment-history', undefined, [{ paymentId: 'p2' }, { campaign: 'Welcome' }]],
  ['GET /user/relay-quota', undefined, { unlimited: true, exhausted: false }],
  ['GET /account/a1/members', undefined, []],
  ['GET /account/a1/settings', undefined, { thumbnailsEnabled: true }],
  ['GET /user/profile', undefined, { firstName: 'Ann', lastName: 'Example', email: 'ann@example.org' }],
  ['POST /user/bug-report', bugReport, {}],
  ['GET /user/noise-alerts', undefined, []],
  [
    'GET /user/cameras',
    undefined,
    [
      {
        id: NURSERY,
        name: 'Nursery',
        ...owner,
        preview: expect.stringMatching(/^data:image/),
        thumbnailsEnabled: true,
      },
      { id: PLAYROOM, name: 'Playroom' },
      { id: GRANDMAS_ROOM, account: 'a2', ownerId: 'u2', isOwner: false },
    ],
  ],
  [
    'GET /user/ip-cameras',
    undefined,
    [{ id: CRIB, name: 'Crib', ...owner, relayOnline: true, relayLabel: 'Study PC', sharedWithMembers: true }],
  ],
  ['GET /auth/turn-credentials', undefined, { username: 'local', credential: 'local', quota: { unlimited: true } }],
])('%s', async (name, body, answer) => {
  expect(await call(name, body)).toMatchObject({ status: 200, body: answer });
});

test.each<[call: string, body: unknown, caller: Caller, status: number]>([
  ['GET /user/cameras', undefined, 'nobody', 401],
  ['GET /nothing', undefined, 'ann', 404],
  ['GET /account/a1/members', undefined, 'ben', 403],
  ['DELETE /account/a2/camera/c0000000-0000-4000-8000-000000000004', undefined, 'ann', 403],
  ['GET /legal/documents/terms/2020-01-01', undefined, 'ann', 404],
  ['POST /legal/accept', { document: 'terms', version: '2020-01-01' }, 'ann', 409],
  ['POST /auth/register', { email: 'ann@example.org', firstName: 'A', lastName: 'B', password: 'x' }, 'nobody', 409],
  ['POST /account/a1/camera', { name: ' ' }, 'ann', 400],
  ['GET /invite/unknown?signed=x', undefined, 'nobody', 404],
  ['POST /dev/switches', { unknown: 1 }, 'nobody', 400],
])('%s with %j by %s is refused', async (name, body, caller, status) => {
  const answer = await call(name, body, caller);
  expect(answer).toMatchObject({ status, body: { message: expect.any(String) } });
  expect(answer.headers.get('x-app-config')).toMatch(/^\d+$/);
});

test('a family grows and shrinks by invitations', async () => {
  const mails: string[] = [];
  services.onMail((_to, text) => mails.push(text));
  await call('PUT /account/a1/invite-user', { email: 'ben@example.org' });
  await call('PUT /account/a1/invite-user', { email: 'new@example.org' });
  const [toBen, toNew] = mails.map((text) => text.slice(text.indexOf('/invite')));
  expect(await names('ben')).toEqual(["Grandma's room"]);

  expect((await call(`GET ${toBen}`, undefined, 'nobody')).body).toEqual({
    inviteeEmail: 'ben@example.org',
    ownerEmail: 'ann@example.org',
    userExisted: true,
  });
  await call(`PUT ${toBen}`, { accepted: true }, 'nobody');
  expect(await names('ben')).toEqual(['Nursery', 'Playroom', "Grandma's room"]);
  const person = { email: 'new@example.org', firstName: 'New', lastName: 'Person', password: 'Long enough 1' };
  expect((await call(`POST ${toNew}`, person, 'nobody')).status).toBe(200);

  const members = (await call('GET /account/a1/members')).body;
  expect(members).toMatchObject([
    { userid: 'u2', name: 'Ben Example', invitationStatus: 'accepted' },
    { name: 'New Person', email: 'new@example.org', invitationStatus: 'accepted' },
  ]);
  await call(`DELETE /account/a1/members/${members[1].userid}`);
  await call('DELETE /account/a1/user', undefined, 'ben');
  expect((await call('GET /account/a1/members')).body).toEqual([]);
  expect(await names('ben')).toEqual(["Grandma's room"]);

  services.set({ plan: { ...services.switches.plan, isActive: false } });
  await call('PUT /account/a1/invite-user', { email: 'one@example.org' });
  expect(await call('PUT /account/a1/invite-user', { email: 'two@example.org' })).toMatchObject({
    status: 400,
    body: { message: expect.stringMatching(/^User limit reached/) },
  });
});

test('cameras are added, changed, pictured and deleted', async () => {
  const { body: attic } = await call('POST /account/a1/camera', { name: 'Attic' });
  expect(attic).toMatchObject({ name: 'Attic', ...owner });
  const picture = new Blob(['jpeg'], { type: 'image/jpeg' });
  await call(`POST /account/a1/camera/${GRANDMAS_ROOM}/preview`, picture);
  const cameras = (await call('GET /user/cameras')).body;
  expect(cameras.at(-2).preview).toBe(`data:image/jpeg;base64,${Buffer.from('jpeg').toString('base64')}`);
  await call(`DELETE /account/a1/camera/${attic.id}`);
  expect(await names()).toEqual(['Nursery', 'Playroom', "Grandma's room"]);

  const details = { host: '192.168.1.30', onvifPort: 80, deviceEndpoint: 'urn:uuid:1', name: 'Hall' };
  const { body: hall } = await call('POST /account/a1/ip-camera', { ...details, sharedWithMembers: true });
  expect(hall).toMatchObject({ ...details, relayOnline: false });
  const changed = await call(`PATCH /account/a1/ip-camera/${hall.id}`, { sharedWithMembers: false });
  expect(changed.body).toMatchObject({ name: 'Hall', sharedWithMembers: false });
  expect((await call(`DELETE /account/a1/ip-camera/${hall.id}`)).status).toBe(200);
  expect((await call(`DELETE /account/a1/ip-camera/${hall.id}`)).status).toBe(404);

  const alerts = `/user/cameras/${NURSERY}`;
  expect((await call(`PUT ${alerts}/noise-alerts`, { cry: 'critical', noise: 'off' })).body.cry).toBe('critical');
  const { snoozedUntil } = (await call(`PUT ${alerts}/alert-snooze`, { minutes: 30 })).body;
  expect(Date.parse(snoozedUntil) - Date.now()).toBeGreaterThan(29 * 60_000);
  await call(`DELETE ${alerts}/alert-snooze`);
  expect((await call('GET /user/noise-alerts')).body).toEqual([
    { camera: NURSERY, cry: 'critical', noise: 'off', snoozedUntil: null },
  ]);
});

test('profile, settings and legal acceptance are kept; a deleted account is gone', async () => {
  await call('POST /user/profile', { firstName: 'Anna', lastName: 'Example', profileImage: 'data:,x' });
  expect((await call('GET /user/profile')).body).toMatchObject({ firstName: 'Anna', profileImage: 'data:,x' });
  expect((await call('PUT /account/a1/settings', { thumbnailsEnabled: false })).body).toEqual({
    thumbnailsEnabled: false,
  });
  expect((await call('GET /user/cameras')).body[0]).toMatchObject({ thumbnailsEnabled: false, preview: '' });

  services.set({ legal: { terms: 'required', privacy: 'notice' } });
  expect((await call('GET /legal/status')).body).toMatchObject({ required: ['terms'], notices: ['privacy'] });
  await call('POST /legal/accept', { document: 'terms', version: '2026-11-07', client: 'desktop/0.2.23' });
  expect((await call('GET /legal/status')).body).toMatchObject({ required: [], notices: ['privacy'] });

  await call('DELETE /user/account');
  expect((await call('GET /user/profile')).status).toBe(401);
  const check = await call('POST /auth/check-email', { email: 'ann@example.org' }, 'nobody');
  expect(check.body.exists).toBe(false);
});

test('a new user confirms the address by the first sign-in', async () => {
  const email = 'new@example.org';
  const person = { email, firstName: 'New', lastName: 'Person', password: 'Long enough 1' };
  await call('POST /auth/register', { ...person, acceptedLegal: [], client: 'desktop/0.2.23' }, 'nobody');
  const check = await call('POST /auth/check-email', { email }, 'nobody');
  expect(check.body).toEqual({ exists: true, emailVerified: false, requiresVerification: true });

  const redirect_uri = 'http://127.0.0.1:45678/auth/callback';
  const query = new URLSearchParams({
    client_id: 'dormelo-desktop',
    response_type: 'code',
    redirect_uri,
    scope: 'openid offline_access',
    code_challenge: 'c'.repeat(43),
    code_challenge_method: 'S256',
  });
  const address = `${services.addresses.issuer}/protocol/openid-connect/auth?${query}`;
  await new SignInBrowser().open(address, { fields: { login: email }, stopAt: redirect_uri });
  expect((await call('POST /auth/check-email', { email }, 'nobody')).body.requiresVerification).toBe(false);
});

describe('across origins', () => {
  const preflight = (address: string, origin: string) =>
    fetch(address, { method: 'OPTIONS', headers: { Origin: origin, 'Access-Control-Request-Method': 'POST' } });

  test.each([
    ['apiBase', '/user/profile', 'PATCH', 'X-App-OS'],
    ['issuer', '/protocol/openid-connect/token', 'POST', 'Content-Type'],
    ['collector', '/collect', 'POST', 'x-faro-session-id'],
  ] as const)('%s lets the app in', async (service, path, method, header) => {
    for (const origin of ['dormelo-desktop://app', 'https://app.dormelo-desktop.localhost', 'http://127.0.0.1:5173']) {
      const { status, headers } = await preflight(services.addresses[service] + path, origin);
      expect(status).toBe(204);
      expect(headers.get('access-control-allow-origin')).toBe(origin);
      expect(headers.get('access-control-allow-methods')).toContain(method);
      expect(headers.get('access-control-allow-headers')).toContain(header);
    }
    expect((await preflight(services.addresses[service] + path, 'https://example.com')).status).toBe(403);
  });

  test('answers show their versions, and new ones after a change', async () => {
    const versions = async () => {
      const { headers } = await call('GET /user/profile');
      expect(headers.get('access-control-expose-headers')).toBe('x-app-config, x-maintenance-banner');
      expect(headers.get('cache-control')).toBeNull(); // what the app must not keep is its own business
      return [Number(headers.get('x-app-config')), Number(headers.get('x-maintenance-banner'))];
    };
    const [config = 0, banner] = await versions();
    expect(banner).toBe(0);
    const [announceAt, endsAt] = ['2026-11-20T08:00:00Z', '2026-11-20T09:00:00Z'];
    const maintenance = { severity: 'info', announceAt, endsAt, dismissible: true };
    await call('POST /dev/switches', { maintenance, updateRecommended: true }, 'nobody');
    const changed = await versions();
    expect(changed[0]).toBe(config + 1);
    expect(changed[1]).toBeGreaterThan(0);
    expect((await call('GET /app/config')).body).toMatchObject({ configVersion: config + 1, updateRecommended: true });
    expect((await call('GET /maintenance/banner')).body).toMatchObject({ version: changed[1], banner: maintenance });
  });
});

describe('failures', () => {
  test('a status with a body, for as many calls as asked for', async () => {
    services.fail('GET /user/*', { status: 503, body: { message: 'Down' }, times: 1 });
    expect(await call('GET /user/cameras')).toMatchObject({ status: 503, body: { message: 'Down' } });
    expect((await call('GET /user/cameras')).status).toBe(200);
  });

  test('a delay, a closed connection and no answer at all', async () => {
    services.fail('GET /user/profile', { delay: 60 });
    const start = performance.now();
    expect((await call('GET /user/profile')).status).toBe(200);
    expect(performance.now() - start).toBeGreaterThan(55);

    services.fail('POST /collect', { end: 'closed' });
    await expect(fetch(`${services.addresses.collector}/collect`, { method: 'POST', body: '{}' })).rejects.toThrow();

    services.fail('GET /.well-known/openid-configuration', { end: 'silent' });
    const address = `${services.addresses.issuer}/.well-known/openid-configuration`;
    await expect(fetch(address, { signal: AbortSignal.timeout(100) })).rejects.toThrow(/timeout/);
  });

  test('a held call waits for what it meets next', async () => {
    services.fail('GET /user/profile', { held: true });
    const answer = call('GET /user/profile');
    await expect.poll(() => services.log.at(-1)?.name).toBe('GET /user/profile');
    services.set({ signIn: 'at once' }); // no word about this call
    services.fail('GET /user/profile', { status: 500 });
    expect((await answer).status).toBe(500);
  });

  test('a required update blocks all but the calls that may lift it', async () => {
    services.set({ updateRequired: true, updateUrl: 'https://example.org/new' });
    expect(await call('GET /user/cameras')).toMatchObject({
      status: 426,
      body: { updateUrl: 'https://example.org/new' },
    });
    expect((await call('GET /app/config')).body.updateRequired).toBe(true);
    expect((await call('GET /maintenance/banner')).status).toBe(200);
  });
});

test('the collector keeps what it got, and the log says who called', async () => {
  const batch = {
    meta: {},
    events: [{ name: 'click', attributes: { element_tag: 'a' } }],
    measurements: [{ type: 'stream_session', values: { duration_s: 3 }, context: { role: 'parent' } }],
  };
  const answer = await fetch(`${services.addresses.collector}/collect`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(batch),
  });
  expect(answer.status).toBe(202);
  expect(services.telemetry).toEqual([
    { kind: 'event', name: 'click', values: { element_tag: 'a' } },
    { kind: 'measurement', name: 'stream_session', values: { role: 'parent', duration_s: 3 } },
  ]);

  await call('POST /user/bug-report', bugReport, 'ben');
  expect(services.log.at(-1)).toMatchObject({
    service: 'api',
    name: 'POST /user/bug-report',
    userid: 'u2',
    headers: { 'x-app-version': '0.2.23+21' },
    body: { subject: 'No sound', screenshot1: { name: 'one.png', type: 'image/png', size: 3 } },
  });
  expect(JSON.stringify(services.log)).not.toContain(tokens.ben);
});
