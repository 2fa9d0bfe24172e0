// Describes what was clicked by the app's own labels alone: neither the user's texts nor identifiers leave the window.
import { flatten } from '../../shared/i18n/catalog';
import en from '../i18n/locales/en';
import es from '../i18n/locales/es';
import { replaceAllMatches, replaceEmails } from './redact';

export const PRODUCT_NAME = 'Dormelo';
export const ICON_SELECTOR = '.f7-icons, .material-icons, i.icon';
const CLICK_TARGETS =
  'button, a, input[type=button], input[type=submit], [role=button], .button, .link, .tab-link, .item-link';

const MAX_TEXT = 50;
const MAX_CLASS = 100;
const MASKED = '[masked]';
const PLACE_HOLDER = '\uFFFC';

const collapse = (text: string): string => text.replace(/\s+/g, ' ').trim();

function collectKnownTexts(): Set<string> {
  const parts = [en, es]
    .flatMap((catalogue) => Object.values(flatten(catalogue)))
    .flatMap((text) => text.split('|').map(collapse));
  return new Set([PRODUCT_NAME, ...parts.filter((part) => part && !part.includes('{') && !part.includes('@:'))]);
}

// Collected at the first need, which is after the first page shows.
let knownTexts: Set<string> | undefined;

/** Whether the text is one of the app's own, in a language that is built in. */
export function isKnownUiText(text: string): boolean {
  const collapsed = collapse(text);
  if (!collapsed) return true;
  knownTexts ??= collectKnownTexts();
  return knownTexts.has(collapsed);
}

const IDENTIFIERS = [
  (text: string) => replaceAllMatches(text, /[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}/gi, PLACE_HOLDER),
  (text: string) => replaceEmails(text, PLACE_HOLDER),
  (text: string) => replaceAllMatches(text, /\b[\da-f]{16,}\b/gi, PLACE_HOLDER),
  (text: string) => replaceAllMatches(text, /\d{6,}/g, PLACE_HOLDER),
];

export function maskIdentifiers(value: unknown): string {
  const masked = IDENTIFIERS.reduce((text, mask) => mask(text), String(value ?? ''));
  return masked.replaceAll(PLACE_HOLDER, ':id');
}

export function maskPath(href: unknown): string {
  const path = String(href ?? '')
    .trim()
    .replace(/[?#].*$/s, '');
  const scheme = /^([a-z][a-z\d+.-]*):/i.exec(path)?.[1]?.toLowerCase();
  if (scheme && scheme !== 'http' && scheme !== 'https') return `${scheme}:`;
  return path
    .split('/')
    .map((segment) => (/^[\w-]{24,}$/.test(segment) ? ':id' : maskIdentifiers(segment)))
    .join('/');
}

function labelOf(element: Element, isKnown: (text: string) => boolean): string {
  const content = collapse(element.textContent ?? '');
  const attributes = ['aria-label', 'title', 'placeholder'].map((name) => collapse(element.getAttribute(name) ?? ''));
  const label = [content, ...attributes].find(Boolean) ?? '';
  if (isKnown(label)) return label;
  if (!content) return MASKED;

  // An icon is a word that its font draws as a picture; it would hide the known text beside it.
  const copy = element.cloneNode(true) as Element;
  for (const icon of copy.querySelectorAll(ICON_SELECTOR)) icon.remove();
  const words = collapse(copy.textContent ?? '');
  if (!words) return label;
  return isKnown(words) ? words : MASKED;
}

export interface ClickDescription {
  element_tag: string;
  element_id: string;
  element_class: string;
  element_text: string;
  element_path: string;
}

export function describeElement(
  element: Element | null | undefined,
  isKnown: (text: string) => boolean = isKnownUiText,
): ClickDescription | undefined {
  const target = element?.closest?.(CLICK_TARGETS) ?? element;
  if (!target?.tagName) return undefined;
  const { className } = target as { className: unknown }; // an object on elements of SVG
  return {
    element_tag: target.tagName.toLowerCase(),
    element_id: maskIdentifiers(target.id),
    element_class: maskIdentifiers(typeof className === 'string' ? className : '').slice(0, MAX_CLASS),
    element_text: labelOf(target, isKnown).slice(0, MAX_TEXT),
    element_path: maskPath(target.getAttribute('href')),
  };
}
