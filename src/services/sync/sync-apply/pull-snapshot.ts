import type { LocalDb } from '@/db/driver/types';
import { applyMappedRows, type MappingOptions, mapRows } from '@/db/mapped-row';
import { sqlOutboxStillSending } from '@/db/outbox-sql';
import { nowIso } from '@/lib/dates/time';
import { PARTNER_PRICING_TABLES, type PartnerPricingTable } from '@/lib/pricing/partner-tables';
import type { ServerRow } from '@/lib/values/server-row';
import { upsertDepartments, upsertInstitutions } from '@/services/customers/institution-rows';
import { keepHeldRows } from './held-rows';
import { upsertOrderItemsFromSync, upsertOrdersFromSync } from './orders';
import { applyPartnerPricingRow } from './partner-pricing';
import { reconcileSaleItemProjections, type SaleItemProjectionBatch } from './sale-item-projection';

/** The lists of a snapshot that older servers don't send. Each may be missing. */
export type PullSnapshot = {
  readonly [list in
    | 'orders'
    | 'order_items'
    | 'cash_ups'
    | 'van_settlements'
    | 'van_settlement_lines'
    | 'institutions'
    | 'institution_outlet_terms'
    | 'departments'
    | PartnerPricingTable]?: readonly ServerRow[];
};

export interface PullSnapshotCounts {
  orders: number;
  cashUps: number;
  vanSettlements: number;
}

/**
 * Writes the lists on the caller's handle and inside its transaction. With a projection batch the caller puts the lines
 * of the orders' sales right; without one it is done here.
 */
export async function importBootstrapPullSnapshot(
  db: LocalDb,
  storeId: string,
  snapshot: PullSnapshot,
  projection?: SaleItemProjectionBatch,
): Promise<PullSnapshotCounts> {
  const outletRows = (rows: readonly ServerRow[] = []) => rows.filter((row) => row.store_id === storeId);
  const now = nowIso();

  const orders = await upsertOrdersFromSync(db, outletRows(snapshot.orders));
  const touched: SaleItemProjectionBatch = projection ?? new Map();
  await upsertOrderItemsFromSync(db, snapshot.order_items ?? [], null, touched);
  if (!projection) await reconcileSaleItemProjections(db, [...touched]);

  const cashUps = outletRows(snapshot.cash_ups);
  await applyMappedRows(db, CASH_UPS, cashUps, now);
  const vanSettlements = outletRows(snapshot.van_settlements);
  await applyVanSettlementRow(db, vanSettlements);
  await applyMappedRows(db, VAN_SETTLEMENT_LINES, outletRows(snapshot.van_settlement_lines), now);

  await upsertInstitutions(db, snapshot.institutions ?? []);
  await applyMappedRows(db, INSTITUTION_OUTLET_TERMS, outletRows(snapshot.institution_outlet_terms), now);
  await upsertDepartments(db, snapshot.departments ?? []);

  for (const table of PARTNER_PRICING_TABLES) {
    const isPerOutlet = table === 'partner_outlets' || table === 'outlet_price_books';
    const rows = isPerOutlet ? outletRows(snapshot[table]) : (snapshot[table] ?? []);
    await applyPartnerPricingRow(db, table, rows, { now });
  }
  return { orders, cashUps: cashUps.length, vanSettlements: vanSettlements.length };
}

/** These tables show when something happened; a time the server doesn't give isn't made up. */
const NO_MADE_UP_TIMES: MappingOptions['defaults'] = { created_at: () => null, updated_at: () => null };

const CASH_UPS = mapRows('cash_ups', {
  filledColumns: ['non_cash_summary'],
  defaults: {
    ...NO_MADE_UP_TIMES,
    cash_expected_cents: 0,
    cash_counted_cents: 0,
    cash_variance_cents: 0,
    version: 1,
  },
  updateOnly: [
    'cash_expected_cents',
    'cash_counted_cents',
    'cash_variance_cents',
    'server_expected_cents',
    'synced_at',
    // The change feed goes on behind the snapshot: it never tells of a confirmation made before.
    'confirmed_by',
    'confirmed_at',
    'updated_at',
  ],
  preserveIfNull: ['confirmed_by', 'confirmed_at'],
});

const VAN_SETTLEMENT_LINES = mapRows('van_settlement_lines', {
  defaults: {
    ...NO_MADE_UP_TIMES,
    opening: 0,
    loaded: 0,
    sold: 0,
    returned_out: 0,
    late_arrivals: 0,
    expected: 0,
    counted: 0,
    variance: 0,
  },
  updateOnly: ['late_arrivals', 'expected', 'counted', 'variance'],
});

const VAN_SETTLEMENTS = mapRows('van_settlements', {
  defaults: {
    ...NO_MADE_UP_TIMES,
    cash_expected_cents: 0,
    cash_counted_cents: 0,
    cash_variance_cents: 0,
    version: 1,
    count_cutoff: (settlement) => settlement.period_end,
  },
  skipOnUpdate: ['store_id', 'location_id', 'rep_user_id', 'mode', 'version', 'created_at'],
});

/** Gives the number of rows written. A rep's own count that is still on its way wins until the server has it. */
export async function applyVanSettlementRow(db: LocalDb, rows: readonly ServerRow[]): Promise<number> {
  if (rows.length === 0) return 0;
  const sending = await db.getAllAsync<{ entity_id: string }>(
    `SELECT entity_id FROM sync_queue WHERE entity_type = 'van_settlements' AND ${sqlOutboxStillSending()}`,
  );
  const own = new Set<unknown>(sending.map((row) => row.entity_id));
  const free = rows.filter((row) => !own.has(row.id));
  const held = rows.filter((row) => own.has(row.id));
  if (held.length > 0) {
    const ids = held.map((row) => row.id);
    console.info('[backgroundSync] Skipping van_settlements pull while the count is still sending', ids);
    await keepHeldRows(db, 'van_settlements', held);
  }
  await applyMappedRows(db, VAN_SETTLEMENTS, free, nowIso());
  return free.length;
}

const INSTITUTION_OUTLET_TERMS = mapRows('institution_outlet_terms', { skipOnUpdate: ['created_at'] });
