/*
 * Describes the lines of the field ledger, searches them, counts them and adds up their money.
 * Labels are built from the kind of a line first and its details second, and the search looks
 * through those same labels, so a user can find a line by words seen on it. The sums are the
 * delicate part: a payment can belong to a sale that is in the same list, and it must not count
 * twice. They are worked out from the lines passed in, so filtering the list beforehand also
 * changes which payments count as covered.
 */
import { sumCents } from '@/lib/sales/cents';
import { textSearch } from '@/lib/values/fold';
import { shiftIsoDate } from './goal-inputs';
import {
  collectionTenderLabel,
  FIELD_LEDGER_ROW_KINDS,
  type FieldLedgerKindFilter,
  type FieldLedgerRow,
  fieldLedgerKindLabel,
  stopReasonLabel,
} from './ledger';
import { rosterClock } from './today-roster';

/** Something that a sales rep did on a visit, as the field ledger lists it. */
export interface FieldLedgerLine extends FieldLedgerRow {
  id: string;
  occurredAt: string;
  customerName: string;
  agentName: string;
  amountCents: number;
  collectionTender: 'cash' | 'cheque' | null;
  chequePending: boolean;
  /** What a collection paid of each sale, where it names none itself. */
  shares?: readonly { saleId: string; cents: number }[];
  noSale: boolean;
  unproductiveReason: string | null;
  /** Only of a stop. */
  stopStatus: string | null;
  lines: readonly { productName: string; quantity: number; uom: string }[];
}

const NO_NAME = 'Sales Rep';

export const fieldLedgerClockLabel = rosterClock;

const isPresent = (part: string | null): part is string => Boolean(part);

/**
 * Each kind is settled before the next: a collection with a tender is named by it, anything else
 * that isn't a stop by its kind. For a stop, the lack of a sale outranks its being open.
 */
export function fieldLedgerStatusLabel(line: FieldLedgerLine): string {
  if (line.kind === 'collection' && line.collectionTender)
    return `${collectionTenderLabel(line.collectionTender)}${line.chequePending ? ' · pending' : ''}`;
  if (line.kind !== 'stop') return fieldLedgerKindLabel(line.kind);
  if (line.noSale) return ['No-sale', stopReasonLabel(line.unproductiveReason)].filter(isPresent).join(' · ');
  return line.stopStatus === 'active' ? 'Open visit' : 'Visit';
}

/**
 * Unlike the grey line below, this one names the status for each kind and puts "Sales Rep" where
 * the agent has no name.
 */
export const fieldLedgerRowSubtitle = (line: FieldLedgerLine): string =>
  [fieldLedgerClockLabel(line.occurredAt), line.agentName.trim() || NO_NAME, fieldLedgerStatusLabel(line)]
    .filter(isPresent)
    .join(' · ');

/** The row's grey line. A sale has said what it is in its first line already. */
export const fieldLedgerMeta = (line: FieldLedgerLine): string =>
  [
    fieldLedgerClockLabel(line.occurredAt),
    line.agentName,
    line.kind === 'stop' || line.collectionTender ? fieldLedgerStatusLabel(line) : null,
  ]
    .filter(isPresent)
    .join(' · ');

export function fieldLedgerDateHeading(dateYmd: string, todayYmd: string): string {
  // Split by hand to get a local date. Given the whole text, Date would take it as midnight in
  // UTC, which is the day before in zones west of it.
  const [year, month, day] = dateYmd.split('-').map(Number);
  // A missing month or day counts as the first, so "2026" alone becomes 1 January. A year that
  // isn't a number makes the date invalid, and the text is then returned as it came.
  const date = new Date(year ?? Number.NaN, (month || 1) - 1, day || 1);
  if (Number.isNaN(date.getTime())) return dateYmd;
  if (dateYmd === todayYmd) return `Today · ${dateYmd}`;
  // The day before is derived from the given today, not from the device's clock, so both headings
  // follow one calendar.
  if (dateYmd === shiftIsoDate(todayYmd, -1)) return `Yesterday · ${dateYmd}`;
  return date.toLocaleDateString(undefined, { weekday: 'short', day: 'numeric', month: 'short', year: 'numeric' });
}

const goodsText = ({ lines }: FieldLedgerLine) =>
  lines.map(({ productName, quantity, uom }) => `${productName} · ${quantity}${uom ? ` ${uom}` : ''}`).join(' · ');

export function filterFieldLedgerBySearch(lines: readonly FieldLedgerLine[], search: string): FieldLedgerLine[] {
  // A blank search keeps each line but still gives a new array, so the caller can change the
  // result without touching the input.
  if (!search.trim()) return [...lines];
  const isFound = textSearch(search);
  const textOf = (line: FieldLedgerLine) =>
    [
      line.customerName.trim() || 'Customer',
      line.agentName.trim() || NO_NAME,
      fieldLedgerKindLabel(line.kind),
      fieldLedgerStatusLabel(line),
      goodsText(line),
    ].join(' ');
  return lines.filter((line) => isFound(textOf(line)));
}

export function fieldLedgerKindCounts(
  lines: readonly Pick<FieldLedgerRow, 'kind'>[],
): Record<FieldLedgerKindFilter, number> {
  const counts = { all: lines.length, van_sale: 0, booked_order: 0, collection: 0, stop: 0 };
  // A kind that isn't in the list is skipped, since adding to a missing counter would give NaN.
  // Such a line is still part of "all".
  for (const { kind } of lines) if (FIELD_LEDGER_ROW_KINDS.includes(kind)) counts[kind] += 1;
  return counts;
}

export interface FieldTakings {
  vanSaleCents: number;
  bookedCents: number;
  collectedCents: number;
}

/**
 * The fields that the sums read; anything with these can be added up, not just a full line.
 */
type MoneyLine = Pick<FieldLedgerLine, 'kind' | 'saleId' | 'amountCents' | 'chequePending' | 'shares'>;

/** Sales, orders and payments in one sum: what was paid towards one of those orders is in it already. */
export function broughtCentsOf(lines: readonly MoneyLine[]): number {
  // The first pass is used for sales and orders alone; its collections may still hold payments
  // towards the orders.
  const { vanSaleCents, bookedCents } = fieldTakingsOf(lines);
  // In these copies orders pass as sales, so their payments are left out as well. An order of
  // 1,000, 400 paid towards it and 300 for an old debt give 1,000 + 300 = 1,300; the first pass
  // alone would collect 700.
  const asSold = lines.map((line): MoneyLine => (line.kind === 'booked_order' ? { ...line, kind: 'van_sale' } : line));
  return vanSaleCents + bookedCents + fieldTakingsOf(asSold).collectedCents;
}

/** A cheque counts once it is cleared, and money for a sale that is itself in the sum isn't added again. */
export function fieldTakingsOf(lines: readonly MoneyLine[]): FieldTakings {
  const sumOf = (counts: (line: (typeof lines)[number]) => boolean) =>
    lines.filter(counts).reduce((sum, { amountCents }) => sum + amountCents, 0);
  // The sales of this very list. A collection that names one of them counts as 0. Otherwise just
  // the shares of such sales are taken off: of 1,000 paid, with 600 for a sale in the list and 400
  // for an older one, 400 remain.
  const sold = new Set(lines.filter(({ kind }) => kind === 'van_sale').map(({ saleId }) => saleId));
  return {
    vanSaleCents: sumOf(({ kind }) => kind === 'van_sale'),
    bookedCents: sumOf(({ kind }) => kind === 'booked_order'),
    collectedCents: sumCents(
      lines.filter(({ kind, chequePending }) => kind === 'collection' && !chequePending),
      ({ saleId, amountCents, shares = [] }) =>
        saleId && sold.has(saleId)
          ? 0
          : amountCents - sumCents(shares, (share) => (sold.has(share.saleId) ? share.cents : 0)),
    ),
  };
}
