// The times of a maintenance, as the user's clock will show them.
import { dateStyle } from '../../shared/i18n/date-style';

/** Without a region, English would be that of nowhere. */
const maintenanceDateLocale = (language?: string): string => (!language || language === 'en' ? 'en-US' : language);

const TIME: Intl.DateTimeFormatOptions = { hour: 'numeric', minute: '2-digit', timeZoneName: 'short' };
const DATE: Intl.DateTimeFormatOptions = { weekday: 'short', month: 'short', day: 'numeric' };

const formatter = (options: Intl.DateTimeFormatOptions, language?: string, timeZone?: string) =>
  new Intl.DateTimeFormat(...dateStyle(maintenanceDateLocale(language), { ...options, timeZone }));

export const formatMaintenanceRange = (start: string, end: string, language?: string, timeZone?: string): string =>
  formatter({ ...DATE, ...TIME }, language, timeZone).formatRange(new Date(start), new Date(end));

/** Names the day only when it isn't today. */
export function formatMaintenanceUntil(end: string, language?: string, now = Date.now(), timeZone?: string): string {
  const dayOf = (time: Date) => new Intl.DateTimeFormat('en-CA', { dateStyle: 'short', timeZone }).format(time);
  const endsToday = dayOf(new Date(end)) === dayOf(new Date(now));
  return formatter(endsToday ? TIME : { ...DATE, ...TIME }, language, timeZone).format(new Date(end));
}
