type Options = Intl.DateTimeFormatOptions;

/** Chromium can't write the dates of these languages: it would take English ones, or "2027 M06 1". */
const WITHOUT_MONTHS = ['az', 'hy', 'yi'];

/** The arguments that make a date or time read right in a language: in digits where the months have no names. */
export function dateStyle(language: string | undefined, options: Options): [string | undefined, Options] {
  if (!language || !WITHOUT_MONTHS.includes(language)) return [language, options];
  const { weekday: _weekday, month, day, ...others } = options;
  return ['ru', { ...others, month: month && '2-digit', day: day && '2-digit' }];
}
