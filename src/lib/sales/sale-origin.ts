import { readRecord, type ServerRow } from '@/lib/values/server-row';

/** How deep a sale's origin is nested: the metadata or source, its `source`, and that one's. */
const LEVELS = 3;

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
  for (let level = 0; record && level < LEVELS; level += 1) {
    const visitId = normalizeVisitId(record.visit_id);
    if (visitId) return visitId;
    record = readRecord(record.source);
  }
  return null;
}
