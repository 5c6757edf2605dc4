import { type StoredTime, storeInstantMillis } from './store-instant';
import { storeWallClock } from './store-timezone';

const HOUR_MS = 3_600_000;
/** Every zone's hours begin on a quarter of an hour of UTC. */
const QUARTER_MS = HOUR_MS / 4;
const MOST_KEPT = 50_000;

type BusinessHour = Readonly<{ ymd: string; hour: number }>;

const known = new Map<string, Map<number, BusinessHour>>();

/** Far quicker for the one spelling that nearly every row has. */
export const rowMillis = (time: StoredTime): number =>
  typeof time === 'string' && time.length === 24 && time[10] === 'T' && time[23] === 'Z'
    ? Date.parse(time)
    : storeInstantMillis(time);

/** The outlet's day and hour, for many rows: the zone is asked once a quarter of an hour. Null for what is no time. */
export function businessHourOf(time: StoredTime, timezone: string): BusinessHour | null {
  const quarter = Math.floor(rowMillis(time) / QUARTER_MS);
  if (Number.isNaN(quarter)) return null;
  const ofZone = known.get(timezone) ?? new Map<number, BusinessHour>();
  const kept = ofZone.get(quarter);
  if (kept) return kept;
  if (ofZone.size >= MOST_KEPT) ofZone.clear();
  const clock = storeWallClock(quarter * QUARTER_MS, timezone);
  known.set(timezone, ofZone.set(quarter, clock));
  return clock;
}
