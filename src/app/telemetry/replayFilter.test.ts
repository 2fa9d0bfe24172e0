import { expect, test } from 'vitest';
import { filterReplayAttribute, filterReplayEvent } from './replayFilter';

test.each([
  ['class', 'link icon-only', 'link icon-only'],
  ['data-v-1a2b', '', ''],
  ['viewBox', '0 0 1 1', '0 0 1 1'],
  ['rr_width', 20, 20],
  ['onclick', 'steal()', undefined],
  ['value', 'secret', undefined],
  ['data-camera', 'Nursery', undefined],
  ['src', '/a.png', undefined],
  ['hidden', false, false],
  ['title', null, null],
  ['title', 'Sign in', 'Sign in'],
  ['aria-label', "Anna's room", '****** ****'],
  ['aria-hidden', 'true', 'true'],
  ['aria-describedby', 'x', undefined],
  ['href', '/cameras/1/#top', '/cameras/1/#top'],
  ['href', '//evil.example/', undefined],
  ['href', '/a?token=1', undefined],
  ['href', 'https://a.example/', undefined],
  ['style', 'background: URL("/a.png?x=)") red', 'background: none red'],
  [
    'style',
    { background: ['url(/a.png)', 'important'], color: false },
    { background: ['none', 'important'], color: false },
  ],
])('of the attribute %s=%j stays %j', (name, value, kept) => {
  expect(filterReplayAttribute(name, value)).toEqual(kept);
});

const element = (attributes: object, childNodes: object[] = []) => ({ type: 2, tagName: 'a', attributes, childNodes });

test.each([
  ['no event', 'text', undefined],
  ['a custom event', { type: 5, data: {} }, undefined],
  ['a plugin event', { type: 6, data: {} }, undefined],
  ['a log', { type: 3, data: { source: 11 } }, undefined],
  ['a picture', { type: 3, data: { source: 9 } }, undefined],
  ['a scroll', { type: 3, data: { source: 3, y: 5 } }, { type: 3, data: { source: 3, y: 5 } }],
  [
    'the address',
    { type: 4, data: { href: 'https://a.example/b?c=d#e' } },
    { type: 4, data: { href: 'https://a.example/b' } },
  ],
  ['a broken address', { type: 4, data: { href: '//' } }, { type: 4, data: { href: '' } }],
  ['typed text', { type: 3, data: { source: 5, text: 'hunter2' } }, { type: 3, data: { source: 5, text: '******' } }],
  ['an emptied field', { type: 3, data: { source: 5, text: '' } }, { type: 3, data: { source: 5, text: '' } }],
  [
    'a snapshot',
    { type: 2, data: { node: { type: 0, childNodes: [element({ id: 'a', value: 'b' }, [element({ src: 'c' })])] } } },
    { type: 2, data: { node: { type: 0, childNodes: [element({ id: 'a' }, [element({})])] } } },
  ],
  [
    'a change',
    {
      type: 3,
      data: { source: 0, adds: [{ node: element({ src: 'a' }) }], attributes: [{ id: 1, attributes: { value: 'b' } }] },
    },
    {
      type: 3,
      data: { source: 0, adds: [{ node: element({}) }], attributes: [{ id: 1, attributes: { value: null } }] },
    },
  ],
])('filters %s', (_, event, filtered) => {
  expect(filterReplayEvent(event)).toEqual(filtered);
});
