const ENTITIES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' };
const CHARACTERS = Object.fromEntries(Object.entries(ENTITIES).map(([character, entity]) => [entity, character]));

/** A text as it stands in HTML or XML, also within an attribute. */
export const escapeHtml = (value: unknown): string =>
  String(value ?? '').replace(/[&<>"']/g, (character) => ENTITIES[character] ?? character);

/** The text that was escaped. */
export const unescapeHtml = (html: string): string =>
  html.replace(/&#?\w+;/g, (entity) => CHARACTERS[entity] ?? entity);
