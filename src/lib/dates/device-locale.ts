// For the few texts that are written as the device writes them. All others take the outlet's `formatStoreDateTime`.

const DATE_AND_TIME = new Intl.DateTimeFormat(undefined, {
  year: 'numeric',
  month: 'short',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
});

export function deviceDateTime(at: string | null): string {
  const time = Date.parse(at ?? '');
  return Number.isNaN(time) ? (at ?? '').slice(0, 16) : DATE_AND_TIME.format(time);
}

/** Empty for what is no time. */
export function deviceClockTime(at: Date | string, hour: '2-digit' | 'numeric' = '2-digit'): string {
  const time = new Date(at);
  return Number.isNaN(time.getTime()) ? '' : time.toLocaleTimeString(undefined, { hour, minute: '2-digit' });
}
