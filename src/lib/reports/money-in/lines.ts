import { businessHourOf } from '@/lib/dates/business-hour';
import { utcMidnight } from '@/lib/dates/calendar-date';
import { sumCents } from '@/lib/sales/cents';
import type { MoneyInEvent, MoneyInLine, MoneyInResult } from './types';

// Ways to read a result: by line, over time, and for the drawer.

export const WHERE_MONEY_CAME_FROM = 'Where the money came from';

const LINE_LABELS: Record<MoneyInLine, string> = {
  cash: 'Cash',
  momo: 'Mobile money',
  card: 'Card',
  cheque: 'Cheques',
  todays_sales: 'Sales of the period',
  old_debts: 'Older debts paid',
  van_field: 'Collected in the field',
  credit_topup: 'Kept as store credit',
  refunds: 'Refunds',
};

export const moneyInLineLabel = (line: MoneyInLine): string => LINE_LABELS[line];

type Lines = Pick<MoneyInResult, 'events' | 'refunds'>;

export const moneyInLineRows = ({ events, refunds }: Lines, line: MoneyInLine): MoneyInEvent[] =>
  line === 'refunds' ? refunds : events.filter(({ method, source }) => method === line || source === line);

const centsOf = (event: MoneyInEvent) => event.amountCents;

export const moneyInLineCents = (lines: Lines, line: MoneyInLine): number =>
  sumCents(moneyInLineRows(lines, line), centsOf);

/** What went into the drawer and out of it. The day close and the cash-up both expect this. */
export function drawerCashOf({ events, refunds }: Lines) {
  const cash = events.filter((event) => event.method === 'cash');
  const ofKind = (kind: MoneyInEvent['kind']) => sumCents(cash, (event) => (event.kind === kind ? centsOf(event) : 0));
  const [salesCents, accountsCents] = [ofKind('sale_tender'), ofKind('ledger')];
  const broughtCents = sumCents(refunds, (refund) => refund.broughtCents ?? 0);
  const refundsCents = sumCents(refunds, (refund) => (refund.method === 'cash' ? centsOf(refund) : 0)) - broughtCents;
  const expectedCents = salesCents + accountsCents - refundsCents;
  return { salesCents, accountsCents, refundsCents, broughtCents, expectedCents };
}

export interface TrendBar {
  key: string;
  label: string;
  cents: number;
}

const WEEKDAYS = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'];

/** By hour for one day, else by day. */
export function moneyInTrendBars(result: Pick<MoneyInResult, 'events' | 'businessDates' | 'timezone'>): TrendBar[] {
  const dates = result.businessDates.filter(Boolean);
  const isByHour = dates.length <= 1;
  const sums = new Map<string, number>();
  for (const { at, businessDate, amountCents } of result.events) {
    const key = isByHour ? String(businessHourOf(at, result.timezone)?.hour) : businessDate;
    sums.set(key, (sums.get(key) ?? 0) + amountCents);
  }
  const labelOf = (key: string) => {
    if (isByHour) return key.padStart(2, '0');
    if (dates.length <= 7) return WEEKDAYS[utcMidnight(key).getUTCDay()] ?? key;
    return dates.length <= 31 ? key.slice(-2) : key;
  };
  const keys = isByHour ? Array.from({ length: 24 }, (_, hour) => String(hour)) : dates;
  return keys.map((key) => ({ key, label: labelOf(key), cents: sums.get(key) ?? 0 }));
}

/** Neighbours are added up until there are no more than `most`; each bar keeps the label of its first. */
export function foldBars(bars: readonly TrendBar[], most: number): TrendBar[] {
  const size = Math.ceil(bars.length / most);
  return bars.flatMap((bar, at) =>
    at % size === 0 ? { ...bar, cents: sumCents(bars.slice(at, at + size), ({ cents }) => cents) } : [],
  );
}
