import { describe, expect, it } from 'vitest';
import { describeError, redactFields, redactText } from './redact';

const JWT = 'eyJhbGciOiJSUzI1NiJ9.eyJzdWIiOiIxIn0.c2ln-bmF0_dXJl';

describe('redactText', () => {
  it.each([
    // connection descriptions
    ['offer v=0\r\no=- 46117 2 IN IP4 192.0.2.1', 'offer <sdp removed>'],
    ['line a=ice-pwd:abcdef and more', 'line <sdp removed>'],
    ['got candidate:842163049 1 udp 192.0.2.1', 'got <sdp removed>'],
    ['dev=0 and a=middle stay', 'dev=0 and a=middle stay'],
    // addresses
    ['open rtsp://admin:pw@192.0.2.10:554/stream1?x=1 now', 'open rtsp://<host>/… now'],
    ["open rtsp://admin:it's@cam.example/stream1", 'open rtsp://<host>/…'],
    ['open rtsp://admin:my first pass@192.0.2.10/stream1 now', 'open rtsp://<host>/… now'],
    ['at "https://api.example/" or https://api.example', 'at "https://<host>" or https://<host>'],
    ['bad http://a:b:c/d', 'bad <url>'],
    ['192.0.2.10:554 and fe80::1 and aa:bb:cc:dd:ee:ff', '<ip>:554 and <ip> and <ip>'],
    ['12:30:45 and 10:30 and std::vector', '12:30:45 and 10:30 and std::vector'],
    // tokens and passwords
    ['Authorization: Bearer abc.def', 'Authorization=<redacted> <redacted>'],
    ['sent basic dXNlcjpwYXNz, then', 'sent basic <redacted>, then'],
    [`id ${JWT}, x-${JWT}.`, 'id <jwt>, x-<jwt>.'],
    ['{"password":"a \\"b\\" c","name":"Ann"}', '{"password=<redacted>,"name":"Ann"}'],
    ['{\\"password\\":\\"a b\\",\\"name\\":1}', '{\\"password=<redacted>,\\"name\\":1}'],
    ["PWD = 'a, b' api-key=1&token=2;x", 'PWD=<redacted> api-key=<redacted>&token=<redacted>;x'],
    [
      'accessToken: x, cameraPassword=y, rtsp_password=z',
      'accessToken=<redacted>, cameraPassword=<redacted>, rtsp_password=<redacted>',
    ],
    [
      'grant_type=authorization_code&code=a1.b2&x=1, code: ENOENT',
      'grant_type=authorization_code&code=<redacted>&x=1, code: ENOENT',
    ],
    ['Set-Cookie: sid=1; Path=/, next\nend', 'Set-Cookie=<redacted>\nend'],
    ['{"cookie":"a=1; b=2","name":"Ann"}', '{"cookie=<redacted>,"name":"Ann"}'],
    ['from Ann.E+x@mail.example.org, vue@3.5.48', 'from <email>, vue@3.5.48'],
    ['mypassword=1 passwords=2 my-password=3', 'mypassword=1 passwords=2 my-password=<redacted>'],
  ])('%s', (text, redacted) => {
    expect(redactText(text)).toBe(redacted);
  });

  it.each([
    'a',
    'eyJ-',
    'eyJa.',
    'a://',
    "a://'",
    '1.',
    'f:',
    'password',
    'password ',
    'password="\\"',
    "token='\\",
    '\\',
    'Bearer ',
    'a@',
    'a@b.',
    'a://b:c ',
    'cookie:',
    'code=',
    ' ',
  ])('takes linear time for %j over and over', (part) => {
    const text = `password=${part.repeat(80_000 / part.length)}`;
    const start = process.cpuUsage(); // other programs may be busy
    redactText(text);
    redactText(text.slice('password='.length));
    expect(process.cpuUsage(start).user).toBeLessThan(500_000);
  });
});

it('redacts fields by name and by content, four levels deep', () => {
  const fields = {
    Token: { any: 1 },
    camera: { name: 'Crib', url: 'rtsp://admin:pw@192.0.2.10:554/stream1' },
    list: [null, true, 'at 192.0.2.1'],
    a: { b: { c: { d: { text: '192.0.2.1', e: {} } } } },
  };
  expect(redactFields(fields)).toEqual({
    Token: '<redacted>',
    camera: { name: 'Crib', url: 'rtsp://<host>/…' },
    list: [null, true, 'at <ip>'],
    a: { b: { c: { d: { text: '<ip>', e: '<…>' } } } },
  });
});

it.each([
  { error: undefined, text: 'unknown error' },
  {
    error: Object.assign(new Error('connect 192.0.2.5'), { code: 'ECONNREFUSED' }),
    text: 'Error: ECONNREFUSED: connect <ip>',
  },
  { error: { name: 'HttpError', status: 401 }, text: 'HttpError: status 401' },
])('describes an error as $text', ({ error, text }) => {
  expect(describeError(error)).toBe(text);
});
