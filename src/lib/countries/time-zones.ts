const TIME_ZONES = new Map<unknown, string>([
  ['GH', 'Africa/Accra'],
  ['NG', 'Africa/Lagos'],
  ['CI', 'Africa/Abidjan'],
  ['SN', 'Africa/Dakar'],
  ['BJ', 'Africa/Porto-Novo'],
  ['TG', 'Africa/Lome'],
  ['CM', 'Africa/Douala'],
]);

/** Where an outlet's days end. Only countries in which one can be added are listed. */
export const timeZoneOf = (countryCode: unknown): string | undefined => TIME_ZONES.get(countryCode);
