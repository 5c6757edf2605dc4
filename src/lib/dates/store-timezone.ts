import { addCalendarDay, joinYmd, utcMidnight } from './calendar-date';

/** Business days are counted in the outlet's own time zone; this one until it is known. */
export const DEFAULT_STORE_TIMEZONE = 'Africa/Accra';

export function resolveStoreTimezone(value: unknown): string {
  return (typeof value === 'string' && value.trim()) || DEFAULT_STORE_TIMEZONE;
}

const DAY_MS = 86_400_000;

/** One for each zone: making a formatter costs a hundred times what using it does. */
const clocks = new Map<string, Intl.DateTimeFormat>();

function clockOf(timeZone: string): Intl.DateTimeFormat {
  const clock = clocks.get(timeZone) ?? newClock(timeZone);
  clocks.set(timeZone, clock);
  return clock;
}

function newClock(timeZone: string): Intl.DateTimeFormat {
  const [date, time] = [
    { year: 'numeric', month: '2-digit', day: '2-digit' },
    { hour: '2-digit', minute: '2-digit', second: '2-digit', hourCycle: 'h23' },
  ] as const;
  try {
    return new Intl.DateTimeFormat('en-GB', { ...date, ...time, timeZone });
  } catch {
    // A zone that this device doesn't know must not stop a report.
    return new Intl.DateTimeFormat('en-GB', { ...date, ...time, timeZone: DEFAULT_STORE_TIMEZONE });
  }
}

export interface WallClock {
  ymd: string;
  hour: number;
  minute: number;
  second: number;
}

/** What a clock on the outlet's wall shows at a valid instant. */
export function storeWallClock(instant: Date | number, timeZone?: string | null): WallClock {
  const parts = clockOf(resolveStoreTimezone(timeZone)).formatToParts(instant);
  const shown = (type: Intl.DateTimeFormatPartTypes) => Number(parts.find((part) => part.type === type)?.value);
  return {
    ymd: joinYmd(shown('year'), shown('month'), shown('day')),
    hour: shown('hour') % 24,
    minute: shown('minute'),
    second: shown('second'),
  };
}

export function businessDateInTimezone(instant: Date | number, timeZone?: string | null): string {
  return storeWallClock(instant, timeZone).ymd;
}

/** A record belongs to the day from `startIso` on and before `endExclusiveIso`. */
export function storeLocalDayBounds(
  ymd: string,
  timeZone?: string | null,
): { startIso: string; endExclusiveIso: string } {
  return { startIso: firstInstantOf(ymd, timeZone), endExclusiveIso: firstInstantOf(addCalendarDay(ymd, 1), timeZone) };
}

/** Where summer time begins or ends at midnight, that hour is missing or comes twice: both offsets are tried. */
function firstInstantOf(ymd: string, timeZone?: string | null): string {
  const midnight = utcMidnight(ymd).getTime();
  if (Number.isNaN(midnight)) return `${ymd}T00:00:00.000Z`;
  const shownAt = (instant: number) => {
    const clock = storeWallClock(instant, timeZone);
    return utcMidnight(clock.ymd).getTime() + ((clock.hour * 60 + clock.minute) * 60 + clock.second) * 1000;
  };
  const tried = [midnight - DAY_MS, midnight + DAY_MS].map((near) => midnight - (shownAt(near) - near));
  const begun = tried.filter((instant) => shownAt(instant) >= midnight);
  return new Date(Math.min(...(begun.length > 0 ? begun : tried))).toISOString();
}
