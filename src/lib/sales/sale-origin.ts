/*
 * Tells sales made on a field visit from those made at the till, and holds the words and filters
 * with which lists show the difference. The visit id is the evidence: it is searched for on the
 * row and then in its nested records, and one that isn't blank makes the origin "field". Where the
 * goods came from is a separate question, answered from the source type alone.
 */
import { readRecord, type ServerRow } from '@/lib/values/server-row';

/** How deep a sale's origin is nested: the metadata or source, its `source`, and that one's. */
const LEVELS = 3;

/**
 * Blank text becomes null like any value that isn't text, so that the `??` chain of the caller
 * goes on to the next place.
 */
export function normalizeVisitId(value: unknown): string | null {
  return typeof value === 'string' ? value.trim() || null : null;
}

/** The field visit during which a sale or a ledger row was made. */
export function visitIdFromLedgerRow(row: ServerRow): string | null {
  return (
    normalizeVisitId(row.visit_id) ??
    normalizeVisitId(row.visitId) ??
    nestedVisitId(row.metadata) ??
    nestedVisitId(row.source)
  );
}

function nestedVisitId(value: unknown): string | null {
  let record = readRecord(value);
  // Reads the record itself, its `source` and the source of that, then stops; a level without a
  // record ends the search sooner. Only the spelling `visit_id` is looked for here, whereas the
  // row itself may use either.
  for (let level = 0; record && level < LEVELS; level += 1) {
    const visitId = normalizeVisitId(record.visit_id);
    if (visitId) return visitId;
    record = readRecord(record.source);
  }
  return null;
}

/** "field" is a sale made on a rep's visit. */
export type SaleOrigin = 'field' | 'till';

export const SALE_ORIGIN_FILTERS = ['all', 'field', 'till'] as const;
export type SaleOriginFilter = (typeof SALE_ORIGIN_FILTERS)[number];

export const SALE_ORIGIN_FILTER_LABELS = { all: 'All', field: 'Van', till: 'Till' } as const;
export const SALE_ORIGIN_DISPLAY_LABELS = { field: 'Van', till: 'Simple cash register' } as const;
export const SALE_ORIGIN_FILTER_GROUP_LABEL = 'Van or Till';
export const SALE_ORIGIN_FILTER_ACCESSIBILITY_LABEL = 'Van or Till filter';

export const originFromVisitId = (visitId: unknown): SaleOrigin => (normalizeVisitId(visitId) ? 'field' : 'till');

export const matchesSaleOriginFilter = (origin: SaleOrigin, filter: SaleOriginFilter): boolean =>
  filter === 'all' || origin === filter;

/**
 * An origin stated on the row goes before its visit id. A row with neither counts as "till".
 */
export const filterBySaleOrigin = <Row extends { origin?: SaleOrigin | null; visitId?: string | null }>(
  rows: readonly Row[],
  filter: SaleOriginFilter,
): Row[] => rows.filter((row) => matchesSaleOriginFilter(row.origin ?? originFromVisitId(row.visitId), filter));

export const saleOriginLabel = (origin: SaleOrigin): string => SALE_ORIGIN_DISPLAY_LABELS[origin];

export const saleOriginFilterLabel = (filter: SaleOriginFilter): string => SALE_ORIGIN_FILTER_LABELS[filter];

/**
 * Uses the short filter words, not the display ones: a blank name on a field sale gives "Van ·
 * Unassigned".
 */
export const saleOriginPersonLabel = (name: string | null | undefined, origin: SaleOrigin): string =>
  `${saleOriginFilterLabel(origin)} · ${name?.trim() || 'Unassigned'}`;

export const saleOriginFilteredEmptyMessage = (filter: SaleOriginFilter): string =>
  filter === 'field'
    ? 'No Van tickets for this range. Van tickets are visit-stamped. Choose All to include Till.'
    : 'No Till tickets for this range. Choose All to include Van.';

export type SoldFromBucket = 'floor' | 'van' | 'warehouse';

export function soldFromBucket(sourceType: unknown): SoldFromBucket {
  if (sourceType === 'agent_bag') return 'van';
  // Everything that is neither a bag nor a warehouse, a missing type included, counts as the
  // floor.
  return sourceType === 'warehouse' ? 'warehouse' : 'floor';
}

export function soldFromLabel(bucket: SoldFromBucket, warehouseName?: string | null): string {
  if (bucket === 'warehouse') return warehouseName ? `Warehouse: ${warehouseName}` : 'Warehouse';
  return bucket === 'van' ? 'Van' : 'Floor';
}
