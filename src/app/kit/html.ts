import { textDirection } from '../i18n';

const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

export const escapeHtml = (value: unknown): string =>
  String(value ?? '').replace(/[&<>"']/g, (character) => ENTITIES[character] ?? character);

const RIGHT_TO_LEFT = /[\p{Script=Hebrew}\p{Script=Arabic}]/u;

/**
 * A text for the kit's dialogs, toasts and sheets, which take HTML. Of it only the catalogue's line breaks stay.
 * One that is English in every language keeps its full stop at its end.
 */
export function dialogHtml(text: string): string {
  const html = escapeHtml(text).replaceAll('&lt;br/&gt;', '<br/>');
  return textDirection.value === 'rtl' && !RIGHT_TO_LEFT.test(text) ? `<bdi>${html}</bdi>` : html;
}
