/*
 * Checks the seven-day count in zones on both sides of UTC, and the height of the bars. Days are
 * local while their keys are cut from UTC text, so the TZ variable is stubbed for each zone and
 * restored after each test.
 */
import { afterEach, expect, it, vi } from 'vitest';
import { activityBarHeight, buildLast7Days, busiestOf, countActivity } from './warehouse-activity';

afterEach(() => vi.unstubAllEnvs());

it.each(['Africa/Accra', 'Africa/Lagos', 'Pacific/Auckland', 'America/New_York'])(
  'counts an activity on its own local day in %s',
  (zone) => {
    vi.stubEnv('TZ', zone);
    const now = new Date(2026, 10, 4, 12);
    // Day 0 is 31 October, so -4 is 27 October, two days before the week that starts on Thursday
    // the 29th.
    const at = (day: number, hour: number) => new Date(2026, 10, day, hour, 30).toISOString();
    const days = countActivity(
      [
        { kind: 'inbound', at: at(4, 0) },
        { kind: 'transfers', at: at(3, 23) },
        { kind: 'inbound', at: at(3, 0) },
        { kind: 'inbound', at: at(-4, 12) },
      ],
      now,
    );
    expect(days.map(({ label }) => label)).toEqual(['Thu', 'Fri', 'Sat', 'Sun', 'Mon', 'Tue', 'Wed']);
    expect(days.slice(-2)).toMatchObject([
      { inbound: 1, transfers: 1 },
      { inbound: 1, transfers: 0 },
    ]);
    expect(days.slice(0, 5).every(({ inbound }) => inbound === 0)).toBe(true);
  },
);

it('draws a stub for a calm week and the busiest day in full', () => {
  // busiestOf gives at least 1, so an empty week doesn't divide by zero.
  expect(activityBarHeight(0, busiestOf(buildLast7Days()))).toBe(4);
  expect([10, 5].map((value) => activityBarHeight(value, 10))).toEqual([88, 44]);
});
