/*
 * Turns ledger rows into stock documents. Rows that have a document type are grouped by the
 * reference they share, and each group becomes one document with a line for each row that is left.
 * In transfers and receipts, doubled movements are dropped before sides, people and places are
 * read. The first row of a group gives the document its type, id, time and note, so the order of
 * the rows matters.
 */
import { groupBy } from '@/lib/values/group-by';
import type { StockDocument, StockDocumentLine, StockDocumentType } from './snapshot';

// The ledger keeps movements. People think in documents: a delivery, a transfer, a count.

export interface LedgerRow {
  id: string;
  product_id: string;
  location_id?: string | null;
  quantity_before?: number | null;
  quantity_after?: number | null;
  /**
   * Signed: below 0 the goods leave the place, above 0 they arrive.
   */
  quantity_change?: number | null;
  adjustment_type?: string | null;
  reason?: string | null;
  adjusted_by?: string | null;
  counted_by?: string | null;
  created_at?: string | null;
  reference_type?: string | null;
  /**
   * Names a document only together with `reference_type`; a row that lacks either stands as a
   * document by itself.
   */
  reference_id?: string | null;
}

type Quantities = Pick<LedgerRow, 'quantity_before' | 'quantity_after' | 'quantity_change'>;

/**
 * Null, a missing value and text that is no number all become 0, so such figures compare as equal.
 */
const figure = (value: unknown): number => Number(value) || 0;

/** Null for a plain adjustment, which is part of no document. `IS_DOCUMENT_ROW_SQL` says the same in SQL. */
export function mapAdjustmentToDocType(
  row: Pick<LedgerRow, 'reference_type' | 'adjustment_type' | 'reason'>,
): StockDocumentType | null {
  const reference = row.reference_type?.toLowerCase();
  const type = row.adjustment_type?.toLowerCase();
  const reason = row.reason?.toLowerCase() ?? '';
  // The order of the checks decides where several fit: a count whose reason holds "opening stock"
  // is an opening, and a sale whose reason holds "void" stays a sale.
  if (reference === 'opening' || reason.includes('opening stock') || reason.includes('initial stock')) return 'opening';
  if (reference === 'count') return 'count';
  if (reference === 'consignment' || type === 'received' || type === 'consignment') return 'receive';
  if (reference === 'transfer' || type === 'transfer') return 'transfer';
  if (type === 'sale') return 'sale';
  if (type === 'return' || reference === 'return') return 'return';
  return reference === 'void' || reason.includes('void') ? 'void' : null;
}

/** A copy of a movement that was written without knowing what the place held. */
export const isPlaceholderLedgerMirror = (row: Quantities): boolean =>
  figure(row.quantity_before) === 0 && figure(row.quantity_after) === figure(row.quantity_change);

/** One row for each movement that stands in the ledger more than once. */
export function collapseMirrorLedgerRows<Row extends Quantities & Pick<LedgerRow, 'product_id' | 'location_id'>>(
  rows: readonly Row[],
): Row[] {
  // Copies share product, place and change but may differ in before and after: 0 → 5 and 7 → 12
  // both fall into the set for +5.
  const sets = groupBy(rows, (row) => `${row.product_id}:${row.location_id ?? ''}:${figure(row.quantity_change)}`);
  return [...sets.values()].flatMap((set) => {
    const real = set.filter((row) => !isPlaceholderLedgerMirror(row));
    // Beside 7 → 12, the row 0 → 5 is dropped as a copy. Alone it stays, since a place that was
    // empty really does go from 0 to 5. Rows that agree in before and after become one, while 7 →
    // 12 and 12 → 17 remain two movements.
    const steps = groupBy(
      real.length > 0 ? real : set,
      (row) => `${figure(row.quantity_before)}:${figure(row.quantity_after)}`,
    );
    return [...steps.values()].flatMap((same) => same.slice(0, 1));
  });
}

/** Rows of one document have it in common. */
export const documentOfRow = (row: Pick<LedgerRow, 'id' | 'reference_type' | 'reference_id'>): string =>
  row.reference_type && row.reference_id ? `${row.reference_type}:${row.reference_id}` : row.id;

/** `rows` come newest first, and so do the documents. Only a device's ledger holds mirrors. */
export function documentsOfLedger(
  rows: readonly LedgerRow[],
  names: ReadonlyMap<string, string>,
  { hasMirrors = true } = {},
): StockDocument[] {
  // A plain adjustment maps to null, which the filter drops.
  const groups = groupBy(rows.filter(mapAdjustmentToDocType), documentOfRow);
  return [...groups.values()].flatMap((group) => documentOf(group, names, hasMirrors) ?? []);
}

function documentOf(
  group: readonly LedgerRow[],
  names: ReadonlyMap<string, string>,
  hasMirrors: boolean,
): StockDocument | null {
  const [newest] = group;
  const type = newest && mapAdjustmentToDocType(newest);
  if (!newest || !type) return null;
  // In the other types, rows that look alike stay separate lines.
  const rows = hasMirrors && (type === 'transfer' || type === 'receive') ? collapseMirrorLedgerRows(group) : group;
  // The sign tells the two sides of a transfer apart. A row with a change of 0 is on neither side
  // but still becomes a line.
  const outgoing = rows.filter((row) => figure(row.quantity_change) < 0);
  const incoming = rows.filter((row) => figure(row.quantity_change) > 0);
  // Skips rows where the column is null or empty, so one row without a name doesn't hide the
  // person on the next.
  const first = (among: readonly LedgerRow[], column: 'adjusted_by' | 'counted_by' | 'location_id') =>
    among.find((row) => row[column])?.[column] ?? undefined;
  const nameOf = (userId?: string) => names.get(userId ?? '') || undefined;

  const poster = first(rows, 'adjusted_by');
  const counter = first(rows, 'counted_by');
  const shipper = first(outgoing, 'adjusted_by');
  const receiver = first(incoming, 'adjusted_by');
  // A transfer is credited to its sender: with -5 by one person and +5 by another, the first is
  // the actor. Where no outgoing row names anybody, the first poster among the rows stands in.
  const actorUserId = (type === 'transfer' ? shipper : undefined) ?? poster;
  // A document has a place of its own when its rows agree on one. A transfer between two places
  // has none, and is found by `fromPlaceId` and `toPlaceId`.
  const placeIds = new Set(rows.flatMap((row) => row.location_id || []));
  return {
    id: newest.reference_id || newest.id,
    type,
    at: newest.created_at ?? '',
    actor: nameOf(actorUserId) ?? '',
    actorUserId,
    ...(type === 'count' && {
      countedBy: nameOf(counter),
      countedByUserId: counter,
      postedBy: nameOf(poster),
      postedByUserId: poster,
    }),
    ...(type === 'transfer' && {
      shippedByUserId: shipper,
      receivedByUserId: receiver,
      receivedBy: nameOf(receiver),
      fromPlaceId: first(outgoing, 'location_id'),
      toPlaceId: first(incoming, 'location_id'),
    }),
    placeId: placeIds.size === 1 ? [...placeIds][0] : undefined,
    note: newest.reason || undefined,
    lines: rows.map((row) => lineOf(row, type)),
  };
}

/**
 * A missing before or after stays undefined in the general fields, but counts as 0 in the figures
 * of a count.
 */
const lineOf = (row: LedgerRow, type: StockDocumentType): StockDocumentLine => ({
  productId: row.product_id,
  qty: figure(row.quantity_change),
  placeId: row.location_id || undefined,
  quantityBefore: row.quantity_before ?? undefined,
  quantityAfter: row.quantity_after ?? undefined,
  ...(type === 'count' && {
    systemQty: figure(row.quantity_before),
    countedQty: figure(row.quantity_after),
    varianceQty: figure(row.quantity_change),
  }),
});

/** A line without a place of its own is at the places of its document. */
export const documentLineTouchesPlace = (document: StockDocument, line: StockDocumentLine, placeId: string): boolean =>
  line.placeId
    ? line.placeId === placeId
    : [document.placeId, document.fromPlaceId, document.toPlaceId].includes(placeId);
