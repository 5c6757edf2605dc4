/** One day of the chart of what came into a warehouse and what was transferred. */
export interface ActivityDay {
  /** The date part of the UTC text of the day's local midnight: east of UTC that is the date before. */
  key: string;
  /** "Wed" */
  label: string;
  inbound: number;
  transfers: number;
}

/** A document that moved goods at the warehouse. */
export interface WarehouseActivity {
  kind: 'inbound' | 'transfers';
  at: string;
}

const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];

function midnightOf(time: Date, daysBack = 0): Date {
  const day = new Date(time);
  day.setHours(0, 0, 0, 0);
  day.setDate(day.getDate() - daysBack);
  return day;
}

const keyOf = (midnight: Date): string => midnight.toISOString().slice(0, 10);

/** The oldest first, today last. */
export function buildLast7Days(now = new Date()): ActivityDay[] {
  return [6, 5, 4, 3, 2, 1, 0].map((daysBack) => {
    const day = midnightOf(now, daysBack);
    return { key: keyOf(day), label: WEEKDAYS[day.getDay()] ?? '', inbound: 0, transfers: 0 };
  });
}

/** Each falls into the bar of its own local day. */
export function countActivity(activities: readonly WarehouseActivity[], now = new Date()): ActivityDay[] {
  const days = buildLast7Days(now);
  for (const { kind, at } of activities) {
    const day = days.find(({ key }) => key === keyOf(midnightOf(new Date(at))));
    if (day) day[kind] += 1;
  }
  return days;
}

const TALLEST = 88;
const STUB = 4;

export const busiestOf = (days: readonly ActivityDay[]): number =>
  Math.max(1, ...days.flatMap(({ inbound, transfers }) => [inbound, transfers]));

export const activityBarHeight = (value: number, busiest: number): number =>
  Math.max(STUB, (value / busiest) * TALLEST);

export const clampPercent = (percent: number): number => Math.min(100, Math.max(0, percent));
