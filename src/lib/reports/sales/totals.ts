type Counted<Field extends string> = Record<Field, number>;

/** Adds a row to the total under its key. The first row of a key becomes its total, and gives whatever isn't added up. */
export function addUp<Field extends string, Row extends Counted<Field>>(
  totals: Map<unknown, Row>,
  key: unknown,
  row: Row,
  fields: readonly Field[],
): Row {
  const total = totals.get(key);
  if (!total) {
    totals.set(key, row);
    return row;
  }
  const figures: Counted<Field> = total;
  for (const field of fields) figures[field] += row[field];
  return total;
}

export const largestFirst = <Row extends { netCents: number }>(rows: Iterable<Row>) =>
  [...rows].sort((a, b) => b.netCents - a.netCents);

export const averageCents = (cents: number, count: number) => (count > 0 ? Math.round(cents / count) : 0);

export const sharePct = (part: number, whole: number) => (whole > 0 ? (part / whole) * 100 : 0);

/** What one cashier sold, or took back, by one tender on one business day. */
export interface DayTotal {
  date: string;
  cashierId: string | null;
  cashierName: string | null;
  method: string | null;
  isReturn: boolean;
  txCount: number;
  /** Below zero for returns. */
  netCents: number;
}

export interface CategoryRow {
  category: string;
  qty: number;
  netCents: number;
  tickets: number;
}

export interface HourBucket {
  hour: number;
  label: string;
  netCents: number;
  tickets: number;
}

export const hourLabel = (hour: number) => `${hour % 12 || 12}${hour < 12 ? 'a' : 'p'}`;
