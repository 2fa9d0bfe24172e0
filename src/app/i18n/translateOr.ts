import { windowI18n } from '.';

/** The catalogue's text, or the fallback for a key that it lacks. */
export function translateOr(key: string, fallback: string): string {
  try {
    const text = windowI18n.global.t(key);
    return text && text !== key ? text : fallback;
  } catch {
    return fallback;
  }
}
