import { utcMidnight } from './calendar-date';
import { storeWallClock } from './store-timezone';

const WEEK = 7 * 86_400;

export interface ZoneOffset {
  /** From this second of Unix time on, the clock is that many seconds ahead of UTC. */
  from: number;
  seconds: number;
}

function offsetAt(second: number, timezone: string): number {
  const clock = storeWallClock(second * 1000, timezone);
  return utcMidnight(clock.ymd).getTime() / 1000 + (clock.hour * 60 + clock.minute) * 60 + clock.second - second;
}

/** How a zone's clock stands between two seconds of Unix time: one entry, and one more for each change of summer time. */
export function zoneOffsets(timezone: string, first: number, last: number): ZoneOffset[] {
  let seconds = offsetAt(first, timezone);
  const offsets = [{ from: first, seconds }];
  for (let week = first; week < last; week += WEEK) {
    if (offsetAt(week + WEEK, timezone) === seconds) continue;
    let [before, after] = [week, week + WEEK];
    while (after - before > 1) {
      const middle = Math.floor((before + after) / 2);
      if (offsetAt(middle, timezone) === seconds) before = middle;
      else after = middle;
    }
    seconds = offsetAt(after, timezone);
    offsets.push({ from: after, seconds });
  }
  return offsets;
}
