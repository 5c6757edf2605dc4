/** Business days are counted in the outlet's own time zone; this one until it is known. */
export const DEFAULT_STORE_TIMEZONE = 'Africa/Accra';

export function resolveStoreTimezone(value: unknown): string {
  return (typeof value === 'string' && value.trim()) || DEFAULT_STORE_TIMEZONE;
}
