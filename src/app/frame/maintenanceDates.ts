// The times of a maintenance, as the user's clock will show them.

/** Without a region, English would be that of nowhere. */
const maintenanceDateLocale = (language?: string): string => (!language || language === 'en' ? 'en-US' : language);

const TIME: Intl.DateTimeFormatOptions = { hour: 'numeric', minute: '2-digit', timeZoneName: 'short' };
const DATE: Intl.DateTimeFormatOptions = { weekday: 'short', month: 'short', day: 'numeric' };

const formatter = (options: Intl.DateTimeFormatOptions, language?: string, timeZone?: string) =>
  new Intl.DateTimeFormat(maintenanceDateLocale(language), { ...options, timeZone });

export const formatMaintenanceRange = (start: string, end: string, language?: string, timeZone?: string): string =>
  formatter({ ...DATE, ...TIME }, language, timeZone).formatRange(new Date(start), new Date(end));

/** Names the day only when it isn't today. */
export function formatMaintenanceUntil(end: string, language?: string, now = Date.now(), timeZone?: string): string {
  const dayOf = (time: Date) => new Intl.DateTimeFormat('en-CA', { dateStyle: 'short', timeZone }).format(time);
  const endsToday = dayOf(new Date(end)) === dayOf(new Date(now));
  return formatter(endsToday ? TIME : { ...DATE, ...TIME }, language, timeZone).format(new Date(end));
}
