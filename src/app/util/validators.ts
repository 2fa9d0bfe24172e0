export const PASSWORD_MIN_LENGTH = 12;

/** One "@" with something before it, and a domain of two labels or more. */
const EMAIL = /^[^\s@]+@[^\s@.]+(?:\.[^\s@.]+)+$/;
/** For fields, as browsers also accept a domain without a dot, where no mail arrives. */
export const EMAIL_PATTERN = EMAIL.source;

export const isValidEmail = (value: unknown): boolean => typeof value === 'string' && EMAIL.test(value);

/** For people and cameras: a letter of any script, and digits for at most half of the name. */
export function isValidName(value: unknown): boolean {
  if (typeof value !== 'string') return false;
  const characters = [...value.replace(/\s/g, '')];
  const digits = characters.filter((character) => /\p{Nd}/u.test(character)).length;
  return characters.some((character) => /\p{L}/u.test(character)) && digits * 2 <= characters.length;
}

export const CAMERA_NAME_MAX = 64;

/** Why a camera can't be called that. */
export function cameraNameFault(name: string): 'length' | 'letters' | undefined {
  const { length } = name.trim();
  if (length < 1 || length > CAMERA_NAME_MAX) return 'length';
  return isValidName(name) ? undefined : 'letters';
}

export const isStrongPassword = (value: unknown): boolean =>
  typeof value === 'string' &&
  value.length >= PASSWORD_MIN_LENGTH &&
  [/[0-9]/, /[a-z]/, /[A-Z]/, /[^A-Za-z0-9_]/].every((kind) => kind.test(value));
