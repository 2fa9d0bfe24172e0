/** A version that counts up, as a number or as the text of a header; null for anything else. */
export function parseWholeNumber(value: unknown): number | null {
  const given = typeof value === 'number' || (typeof value === 'string' && value.trim() !== '');
  const number = given ? Number(value) : Number.NaN;
  return Number.isInteger(number) && number >= 0 ? number : null;
}
