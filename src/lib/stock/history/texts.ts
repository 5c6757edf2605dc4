/*
 * Holds the wording of the stock history: titles, reasons, quantities, balances and the names of
 * people. The functions take API values as they come and fall back to a dash, an empty string or a
 * general word where something is missing. Quantities are rounded in one place before they are
 * formatted or given a sign. The list and the detail read the same people but word them
 * differently, so a change to one usually concerns the other.
 */
import { formatGroupedQuantity, formatSummedQuantity } from '@/lib/quantities/base';
import { pluralUnit } from '@/lib/quantities/packaging';
import { STOCK_ADJUST_REASONS } from '../floor-adjustment';
import type {
  MovementType,
  Named,
  QuantityKind,
  StockBalancePoint,
  StockHistoryApiRow,
  StockHistoryTotals,
  TransferKind,
} from './types';

export const UNKNOWN = '—';
/** More balances than this don't fit over a list. */
const HEADER_LIMIT = 4;

const TITLES: Record<MovementType, string> = {
  transfer: 'Stock moved',
  receive: 'Stock received',
  sale: 'Sold',
  void: 'Sale cancelled',
  count: 'Physical count',
  adjustment: 'Adjustment',
  settlement: 'Settlement',
  opening: 'Opening stock',
  return: 'Return',
};

export const TRANSFER_TITLES: Record<TransferKind, string> = {
  load_van: 'Load van',
  van_return: 'Van return',
  warehouse_floor: 'Warehouse to floor',
  other: TITLES.transfer,
};

/**
 * The kind of a transfer gives a closer title, such as "Load van". A type that isn't in the table,
 * which a server may send, reads "Movement".
 */
export const historyTitle = (type: MovementType, transferKind?: TransferKind | null): string =>
  (type === 'transfer' && transferKind && TRANSFER_TITLES[transferKind]) || (TITLES[type] ?? 'Movement');

/**
 * Only a word that stands alone, before a colon or in brackets is looked up, and one without a
 * label stays as it is. In "damage: fell off" the first word is replaced and the note kept.
 */
const REASON_LABELS = new Map(STOCK_ADJUST_REASONS.map(({ value, label }) => [value, label]));

/** The ledger has "damage", "damage: fell off" and "Moved to isolation (damage)". */
export const historyReason = (reason: string | null | undefined): string =>
  (reason ?? '').trim().replace(/^\w+(?=:|$)|(?<=\()\w+(?=\))/g, (word) => REASON_LABELS.get(word) ?? word);

/**
 * Four decimals hide the noise of adding fractions. The `+ 0` turns -0 into 0: -0.00001 rounds to
 * -0, which could otherwise be shown with a minus. What is no number counts as 0.
 */
export const roundMoved = (quantity: unknown): number =>
  Number.isFinite(Number(quantity)) ? Math.round(Number(quantity) * 1e4) / 1e4 + 0 : 0;

const plain = (quantity: number) => formatGroupedQuantity(roundMoved(quantity));
/**
 * The sign is judged after rounding, so 0.00001 reads "0" and not "+0". A minus comes from the
 * format itself.
 */
const signed = (quantity: number, format = plain) => (roundMoved(quantity) > 0 ? '+' : '') + format(quantity);

/** "245 Bottles" */
export const withUnit = (figure: string, quantity: number, unit?: string): string =>
  unit ? `${figure} ${pluralUnit(unit, Math.abs(quantity))}` : figure;

/**
 * Only where the direction isn't clear from the title does a gain get its plus: a count, an
 * adjustment or a settlement can go either way.
 */
export function formatHistoryQty(of: { quantity: number; type: MovementType; quantityKind?: QuantityKind }): string {
  const isSigned = of.quantityKind === 'variance' || of.type === 'adjustment' || of.type === 'settlement';
  return isSigned ? signed(of.quantity) : plain(of.quantity);
}

export function historyTotalsLabel(totals: StockHistoryTotals | null | undefined): string {
  if (!totals) return '';
  const { rows, quantity, quantity_kind } = totals;
  const amount =
    quantity_kind === 'variance'
      ? `${signed(quantity, formatSummedQuantity)} variance`
      : `${formatSummedQuantity(quantity)} units`;
  return `${formatGroupedQuantity(rows)} ${rows === 1 ? 'movement' : 'movements'} · ${amount}`;
}

/**
 * Points without a product id count together as one product.
 */
const ofSeveralProducts = (points: readonly StockBalancePoint[]) =>
  new Set(points.map((point) => point.product_id ?? '')).size > 1;

const held = ({ quantity, unit }: StockBalancePoint) => withUnit(plain(quantity), quantity, unit);
const atPlace = (point: StockBalancePoint) => `${point.location_name || 'Place'} ${held(point)}`;

/**
 * Empty if the points are of several products, since the label has no room to name them. One point
 * reads "On hand 10", two read "Floor 6 · Van 4".
 */
export function historyBalanceLabel(points: readonly StockBalancePoint[]): string {
  const [first, second] = points;
  if (!first || ofSeveralProducts(points)) return '';
  return second ? points.map(atPlace).join(' · ') : `On hand ${held(first)}`;
}

/**
 * Names products only if there are several: "Opening · Rice · Floor 10 · Oil · Floor 3". The
 * filter drops the name where it isn't wanted or isn't known.
 */
export function historyBalanceHeader(label: string, points: readonly StockBalancePoint[]): string {
  if (points.length === 0 || points.length > HEADER_LIMIT) return '';
  const namesProducts = ofSeveralProducts(points);
  const parts = points.flatMap((point) => [namesProducts && point.product_name, atPlace(point)]);
  return [label, ...parts].filter(Boolean).join(' · ');
}

/** "Staff" is what a server writes for somebody it doesn't know. */
function knownName(person: Named | null | undefined): string | null {
  const name = person?.name?.trim();
  return name && name.toLowerCase() !== 'staff' ? name : null;
}

/** Who brought goods back isn't told either. */
const isUnreceived = (status: unknown) => status === 'in_transit' || status === 'cancelled';

function peopleOf({ type, status, who = {} }: StockHistoryApiRow) {
  if (type === 'transfer') return [who.shipped_by, isUnreceived(status) ? null : who.received_by];
  if (type === 'count') return [who.counted_by, who.posted_by];
  // Falls back to the actor if the settler has no usable name.
  return [type === 'settlement' && knownName(who.settled_by) ? who.settled_by : who.actor];
}

/**
 * Unknown people drop out and a repeated name is told once, so a count made and posted by Ama
 * reads "Ama". The dash appears only if nobody is left.
 */
export const historyWhoLabel = (row: StockHistoryApiRow): string =>
  [...new Set(peopleOf(row).flatMap((person) => knownName(person) ?? []))].join(' · ') || UNKNOWN;

export function historyDetailWho({ type, status, who = {} }: StockHistoryApiRow): { label: string; value: string }[] {
  const field = (label: string, person?: Named | null) => ({ label, value: knownName(person) ?? UNKNOWN });
  if (type === 'count') return [field('Counted by', who.counted_by), field('Posted by', who.posted_by)];
  // Any name given for the settler is taken here, even "Staff", which then shows as a dash; the
  // actor steps in only if there is no name.
  if (type === 'settlement') return [field('Settled by', who.settled_by?.name ? who.settled_by : who.actor)];
  if (type !== 'transfer') return [field('By', who.actor)];
  if (isUnreceived(status)) return [field('Shipped by', who.shipped_by)];
  const [shipper, receiver] = [knownName(who.shipped_by), knownName(who.received_by)];
  // Two fields need two different known names. If Ama both shipped and received, or only one of
  // the two is known, a single "By" is enough.
  if (shipper && receiver && shipper !== receiver)
    return [field('Shipped by', who.shipped_by), field('Received by', who.received_by)];
  return [field('By', shipper ? who.shipped_by : who.received_by)];
}
