/*
 * Restores a sale to the server's state after its void or cancel was refused. One transaction
 * closes the outbox row, drops the local undoing, writes the server's records over it and notes
 * the dropped change. If a step throws, the outbox row stays open along with everything else.
 */
import { withDbTransaction } from '@/db/db-queue';
import { nowIso } from '@/lib/dates/time';
import { type OutboxEntry, queueRecordId } from '@/lib/sync/outbox/outbox-row';
import { isRecord } from '@/lib/values/guards';
import { filledText, numberOr, type ServerRow } from '@/lib/values/server-row';
import { joinAsWrite } from '@/services/local-write';
import { dropUndoing } from '@/services/sales/refused-undoing';
import { syncService } from '@/services/sync/outbox';
import { noteDroppedChange } from '@/services/sync/server-refresh';
import { upsertOrdersFromSync } from '@/services/sync/sync-apply/orders';
import { upsertSalesFromSync } from '@/services/sync/sync-apply/sales';
import { applyTillSales } from '@/services/sync/sync-apply/till-sales';
import { localDataEvents } from '@/stores/local-data-events';

/**
 * The first three are read by position in keepSaleAsItStands, so their order must stay. The whole
 * list is announced in the event.
 */
const TABLES = ['transactions', 'sales', 'orders', 'credit_transactions', 'payment_allocations'];

/** A void or a cancel has put goods and money back here already. Where the server keeps the sale, so does this till. */
export async function keepSaleAsItStands(row: OutboxEntry, records: ServerRow): Promise<void> {
  // A table that is missing or isn't a list counts as empty, and entries that aren't records are
  // left out.
  const [transactions = [], sales = [], orders = []] = TABLES.map((table) => {
    const rows: unknown = records[table];
    return Array.isArray(rows) ? rows.filter(isRecord) : [];
  });
  const saleId = queueRecordId(row.entity_type, row.entity_id);
  // Empty when the server sent no sale or one without a store.
  const storeId = filledText(sales[0]?.store_id) ?? '';
  const timestamp = nowIso();
  await withDbTransaction(async (db, tx) => {
    await syncService.markAllSynced(db, [{ row }]);
    // Comes before the server's rows are applied, so that those are written last and stand.
    await dropUndoing(joinAsWrite(db, tx), storeId, saleId);
    await applyTillSales(
      db,
      transactions.map((till) => ({ row: till, items: [] })),
    );
    // A sale without a version counts as version 1.
    await upsertSalesFromSync(
      db,
      sales.map((sale) => ({ row: sale, version: numberOr(sale.version, 1), timestamp })),
      { replace: true },
    );
    await upsertOrdersFromSync(db, orders);
    await noteDroppedChange(db, row, storeId);
  }, `refusedUndoing:${saleId}`);
  localDataEvents.emit({ source: 'background-sync', reason: 'undoing-refused', tables: TABLES });
}
