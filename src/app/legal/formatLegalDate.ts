import { dateStyle } from '../../shared/i18n/date-style';

/** A date without a time is that day everywhere, also west of Greenwich. What can't be read is shown as it stands. */
export function formatLegalDate(value: string, locale: string): string {
  const timeZone = /^\d{4}-\d{2}-\d{2}$/.test(value) ? 'UTC' : undefined;
  try {
    return new Intl.DateTimeFormat(
      ...dateStyle(locale, { year: 'numeric', month: 'long', day: 'numeric', timeZone }),
    ).format(new Date(value));
  } catch {
    return value;
  }
}
