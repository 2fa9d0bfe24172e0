// What a recording may hold: the page's build, but neither what users typed or read in it nor where links lead.
import { ICON_SELECTOR, isKnownUiText } from './masking';

const FULL_SNAPSHOT = 2;
const INCREMENTAL = 3;
const META = 4;
const CUSTOM = 5;
const PLUGIN = 6;

const MUTATION = 0;
const INPUT = 5;
const MEDIA_INTERACTION = 7;
const CANVAS_MUTATION = 9;
const FONT = 10;
const LOG = 11;
const DROPPED_SOURCES = new Set([MEDIA_INTERACTION, CANVAS_MUTATION, FONT, LOG]);

const ELEMENT = 2;
const MASKED_INPUT = '******';

type Attributes = Record<string, unknown>;
interface Node {
  type: number;
  attributes?: Attributes;
  childNodes?: Node[];
}
export interface ReplayEvent {
  type: number;
  data?: {
    source?: number;
    href?: string;
    text?: string;
    node?: Node;
    adds?: { node: Node }[];
    attributes?: { attributes: Attributes }[];
  };
}

const maskCharacters = (text: string): string => text.replace(/\S/g, '*');
const maskUnlessKnown = (text: string): string => (isKnownUiText(text) ? text : maskCharacters(text));

/** Icons are words that their font draws as pictures. */
export const replayMaskText = (text: string, element: Element | null): string =>
  element?.closest(ICON_SELECTOR) ? text : maskUnlessKnown(text);

export const replayMaskInput = (text: string): string => (text ? MASKED_INPUT : '');

const KEPT = new Set(
  [
    'class id type role rel media name for checked selected disabled readonly hidden tabindex dir lang width height',
    'colspan rowspan slot autocomplete inputmode charset viewbox d fill fill-rule clip-rule stroke stroke-width',
    'stroke-linecap stroke-linejoin xmlns points x y x1 x2 y1 y2 cx cy r rx ry transform opacity preserveaspectratio',
    // The recorder's own.
    '_csstext rr_width rr_height rr_scrollleft rr_scrolltop rr_mediastate rr_mediacurrenttime rr_open_mode',
  ].flatMap((names) => names.split(' ')),
);
const SCOPED_STYLE = /^data-v-[\w-]+$/;
const VISIBLE_TEXTS = new Set(['title', 'alt', 'aria-label', 'placeholder', 'label', 'aria-placeholder']);
const ARIA_STATES = new Set(['true', 'false', 'mixed', 'page', 'step', 'location', 'date', 'time', '']);
const OWN_PATH = /^(?:#|\/(?!\/))[\w\-/#.]*$/;
const CSS_ADDRESS = /url\(\s*(?:"[^"]*"|'[^']*'|[^)]*)\s*\)/gi;

/** A style is a text, a value with its priority, or a map of both by property. */
function withoutAddresses(style: unknown): unknown {
  if (typeof style === 'string') return style.replace(CSS_ADDRESS, 'none');
  if (Array.isArray(style)) return [withoutAddresses(style[0]), ...style.slice(1)];
  if (typeof style !== 'object' || style === null) return style;
  return Object.fromEntries(Object.entries(style).map(([property, value]) => [property, withoutAddresses(value)]));
}

/** The value to record; undefined for an attribute that must not show. */
export function filterReplayAttribute(attribute: string, value: unknown): unknown {
  if (value === null || value === undefined || value === false) return value;
  const name = attribute.toLowerCase();
  if (name.startsWith('on')) return undefined;
  if (name === 'style') return withoutAddresses(value);
  if (KEPT.has(name) || SCOPED_STYLE.test(name)) return value;
  if (VISIBLE_TEXTS.has(name)) return maskUnlessKnown(String(value));
  if (name.startsWith('aria-')) return ARIA_STATES.has(String(value)) ? value : undefined;
  if (name === 'href') return OWN_PATH.test(String(value)) ? value : undefined;
  return undefined;
}

function filterNode(node: Node): Node {
  const filtered = { ...node };
  if (node.type === ELEMENT && node.attributes) {
    const kept = Object.entries(node.attributes).map(([name, value]) => [name, filterReplayAttribute(name, value)]);
    filtered.attributes = Object.fromEntries(kept.filter(([, value]) => value !== undefined));
  }
  if (node.childNodes) filtered.childNodes = node.childNodes.map(filterNode);
  return filtered;
}

/** In a change, null takes the attribute away. */
const filterChange = (attributes: Attributes): Attributes =>
  Object.fromEntries(
    Object.entries(attributes).map(([name, value]) => [name, filterReplayAttribute(name, value) ?? null]),
  );

function withoutQuery(href: string): string {
  if (!URL.canParse(href)) return '';
  const url = new URL(href);
  url.search = '';
  url.hash = '';
  return url.href;
}

/** The event as it may leave the window; undefined for one that must not. */
export function filterReplayEvent(event: unknown): ReplayEvent | undefined {
  if (typeof event !== 'object' || event === null) return undefined;
  const { type, data } = event as ReplayEvent;
  if (type === CUSTOM || type === PLUGIN) return undefined;
  const withData = (changes: ReplayEvent['data']) => ({ ...(event as ReplayEvent), data: { ...data, ...changes } });

  if (type === META) return withData({ href: withoutQuery(data?.href ?? '') });
  if (type === FULL_SNAPSHOT && data?.node) return withData({ node: filterNode(data.node) });
  if (type !== INCREMENTAL || data?.source === undefined) return event as ReplayEvent;

  if (DROPPED_SOURCES.has(data.source)) return undefined;
  if (data.source === INPUT) return withData({ text: replayMaskInput(data.text ?? '') });
  if (data.source !== MUTATION) return event as ReplayEvent;
  return withData({
    adds: data.adds?.map((added) => ({ ...added, node: filterNode(added.node) })),
    attributes: data.attributes?.map((change) => ({ ...change, attributes: filterChange(change.attributes) })),
  });
}
