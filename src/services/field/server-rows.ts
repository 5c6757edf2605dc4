import type { LocalDb } from '@/db/driver/types';
import { applyMappedRows, type MappingOptions, mapRows, type RowMapping } from '@/db/mapped-row';
import { shouldApplyIncomingVisit } from '@/lib/field/visit-status';
import type { ServerRow } from '@/lib/values/server-row';

/** The work in the field that the snapshot and the change feed both bring, in the order in which it is written. */
export const FIELD_TABLES = [
  'customer_service_covers',
  'agent_duty_sessions',
  'agent_visits',
  'agent_visit_activities',
  'agent_routes',
  'agent_route_stops',
  'agent_targets',
  'outlet_product_sales_targets',
] as const;

export type FieldTable = (typeof FIELD_TABLES)[number];

const mapField = (table: FieldTable, options: MappingOptions = {}) =>
  mapRows(table, { skipOnUpdate: ['created_at'], ...options });
/** A mark of this device. */
const SYNCED: MappingOptions = { fixed: { synced: 1 } };

const MAPPINGS: Readonly<Record<FieldTable, RowMapping>> = {
  customer_service_covers: mapField('customer_service_covers', SYNCED),
  // When a day began its own phone knows only by its own clock, which may have another date.
  agent_duty_sessions: mapField('agent_duty_sessions', { ...SYNCED, skipOnUpdate: [] }),
  agent_visits: mapField('agent_visits', {
    ...SYNCED,
    filledColumns: ['merchant_id', 'status', 'ended_at', 'notes', 'unproductive_reason', 'version', 'deleted_at'],
    defaults: { status: 'active', version: 1 },
  }),
  agent_visit_activities: mapField('agent_visit_activities', SYNCED),
  agent_routes: mapField('agent_routes'),
  agent_route_stops: mapField('agent_route_stops'),
  agent_targets: mapField('agent_targets'),
  outlet_product_sales_targets: mapField('outlet_product_sales_targets'),
};

export async function applyFieldRows(
  db: LocalDb,
  table: FieldTable,
  rows: readonly ServerRow[],
  { now }: { now: string },
): Promise<void> {
  const wanted = table === 'agent_visits' ? (await withoutReopened(db, rows)).map(withVisitTimes) : rows;
  await applyMappedRows(db, MAPPINGS[table], wanted, now);
}

/** A visit that doesn't say when it was written was so when it began. */
export function withVisitTimes(row: ServerRow): ServerRow {
  const { started_at, created_at, updated_at } = row;
  return { ...row, created_at: created_at ?? started_at, updated_at: updated_at ?? started_at };
}

/** Other devices may not know yet that a visit has ended here; they can't open it again. One that was discarded is gone. */
async function withoutReopened(db: LocalDb, rows: readonly ServerRow[]): Promise<readonly ServerRow[]> {
  const stored = await db.getAllAsync<{ id: string; status: string | null }>(
    'SELECT id, status FROM agent_visits WHERE id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(rows.map(({ id }) => id))],
  );
  const known = new Map<unknown, string | null>(stored.map(({ id, status }) => [id, status]));
  return rows.filter((row) => {
    const incomingStatus = row.status ? String(row.status) : 'active';
    const isWanted =
      Boolean(row.deleted_at) || shouldApplyIncomingVisit({ localStatus: known.get(row.id), incomingStatus });
    if (isWanted) known.set(row.id, incomingStatus);
    else console.log('[backgroundSync] Skipping agent_visits reopen of ended visit:', row.id);
    return isWanted;
  });
}
