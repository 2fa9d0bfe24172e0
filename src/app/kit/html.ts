const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };

export const escapeHtml = (value: unknown): string =>
  String(value ?? '').replace(/[&<>"']/g, (character) => ENTITIES[character] ?? character);

/** A text for the kit's dialogs, toasts and sheets, which take HTML. Of it only the catalogue's line breaks stay. */
export const dialogHtml = (text: string): string => escapeHtml(text).replaceAll('&lt;br/&gt;', '<br/>');
