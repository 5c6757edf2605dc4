/*
 * Writes sales, till transactions and whole orders from the socket into the local tables. A till
 * transaction is saved first and then, in a second transaction, given its rows on the sales side;
 * a sale goes the other way and gets a row in `transactions` if it has none. Both leave a sale
 * alone while this device still has unsent work on it. The two handlers log a failure instead of
 * throwing, and the pull is left to bring the data.
 */
import type { LocalDb } from '@/db';
import { withDbTransaction } from '@/db/db-queue';
import { nowIso } from '@/lib/dates/time';
import { visitIdFromLedgerRow } from '@/lib/sales/sale-origin';
import { isRecord } from '@/lib/values/guards';
import { filledText, type ServerRow } from '@/lib/values/server-row';
import { upsertOrderFromSync, upsertOrderItemFromSync } from '@/services/sync/sync-apply/orders';
import {
  createSaleItemProjectionBatch,
  flushSaleItemProjectionBatch,
} from '@/services/sync/sync-apply/sale-item-projection';
import { reconcileOnlineSaleFulfillment } from '@/services/sync/sync-apply/sale-repairs';
import { upsertSaleFromSync, upsertSaleItemsFromSync } from '@/services/sync/sync-apply/sales';
import { legacyLocalToSales } from '@/services/sync/sync-apply/sales-from-transactions';
import { applySyncedTransactionRows, saveSyncedTransaction } from '@/services/sync/sync-apply/till-sales';
import { hasPendingLocalSaleOnDb } from '@/services/sync/sync-apply/unsent-index';
import { extractPayloadStoreId } from '../event-filter';
import {
  type Announcement,
  leavesItToTheCycle,
  noteReceived,
  noteTraffic,
  readAnnouncement,
  tellScreens,
  versionOf,
} from './announcement';

const SALE_TABLES = ['transactions', 'transaction_items', 'orders', 'order_items', 'sales', 'sale_items'];

/**
 * Anything but an array counts as no items, and entries that aren't objects are dropped.
 */
const itemsOf = ({ items }: ServerRow): ServerRow[] => (Array.isArray(items) ? items.filter(isRecord) : []);

export async function onTransactionCreated(payload: unknown): Promise<void> {
  const { id, changes } = readAnnouncement(payload);
  noteReceived('transaction:created', `id=${id}`);
  if (leavesItToTheCycle('socket apply', id) || !id || !changes) return;
  const items = itemsOf(changes);
  try {
    // False means that nothing was written because this device's own version is still waiting to
    // be sent, so the sales side and the screens are left alone too.
    if (!(await saveSyncedTransaction({ ...changes, id }, items))) {
      console.log('[RealtimeSync] Skipping socket transaction apply; local outbox still open', id);
      return;
    }
    await reconcileRealtimeSale(id, extractPayloadStoreId(payload), 'socket:transaction:created');
    console.log('[RealtimeSync] Transaction applied successfully', id);
    noteTraffic('socket:transaction:applied', `id=${id} items=${items.length}`, { itemCount: items.length });
  } catch (error) {
    console.warn('[RealtimeSync] Failed to apply transaction from socket, will rely on pull:', error);
  }
}

/** Gives a till sale that has just been written its commerce side, and tells the screens. */
async function reconcileRealtimeSale(saleId: string, storeId: string | null, reason: string): Promise<void> {
  if (!storeId) return;
  // The till rows are already committed by now. A failure here is logged and doesn't undo them.
  try {
    const made = await withDbTransaction(
      async (db) =>
        (await legacyLocalToSales(db, storeId, saleId)) + (await reconcileOnlineSaleFulfillment(db, saleId)),
      `socket:materialize:${saleId}`,
    );
    // The two counts are added, so the reason gets its suffix if either step made something.
    tellScreens(made > 0 ? `${reason}:materialized` : reason, SALE_TABLES);
  } catch (error) {
    console.warn('[RealtimeSync] Failed to materialize marketplace sale', { transactionId: saleId, storeId, error });
  }
}

export async function onSaleUpdate(payload: unknown): Promise<void> {
  const event = readAnnouncement(payload);
  const { id, changes } = event;
  noteReceived('sale:update', `id=${id}`);
  if (leavesItToTheCycle('sale socket apply', id) || !id || !changes) return;
  try {
    if (!(await withDbTransaction((db) => writeSale(db, id, changes, event), `socket:sale:${id}`))) {
      console.log('[RealtimeSync] Skipping socket sale apply; local outbox still open', id);
      return;
    }
    console.log('[RealtimeSync] Upserted sale from socket', id);
    tellScreens('socket:sale:update', ['sales', 'sale_items', 'transactions']);
  } catch (error) {
    console.warn('[RealtimeSync] Failed to apply sale from socket, will rely on pull:', error);
  }
}

async function writeSale(db: LocalDb, id: string, changes: ServerRow, event: Announcement): Promise<boolean> {
  // Asked inside the transaction that writes, so a local sale can't be queued between the check
  // and the upsert.
  if (await hasPendingLocalSaleOnDb(db, id, extractPayloadStoreId(event.payload))) return false;
  const timestamp = event.timestamp ?? filledText(changes.updatedAt) ?? filledText(changes.updated_at) ?? nowIso();
  const sale = { ...changes, id, updated_at: timestamp };
  // The version in the sale's own data wins over the one on the event around it.
  await upsertSaleFromSync(db, sale, versionOf(changes.version) ?? event.version ?? undefined, timestamp);

  // Looks for the key, not the value, so a total of 0 counts. An event without any total, such as
  // a bare status change, must not create a till row that shows 0.
  const hasTotals = ['total_cents', 'subtotal_cents', 'total_amount_cents'].some((total) => total in changes);
  if (hasTotals && !changes.deleted_at) await ensureLocalTransactionStub(db, sale);

  // Items may come without a `sale_id`; they then take the sale's, as `l1` in a sale `online`
  // becomes a line of `online`.
  const lines = itemsOf(changes).map((item) => ({ ...item, sale_id: item.sale_id ?? id }));
  if (lines.length > 0) await upsertSaleItemsFromSync(db, lines, timestamp);
  await reconcileOnlineSaleFulfillment(db, id);
  return true;
}

/** So that the till's screens, which read `transactions`, see a sale that has no row there. */
async function ensureLocalTransactionStub(db: LocalDb, sale: ServerRow): Promise<void> {
  const id = filledText(sale.id);
  // A row that exists is left as it is, since it may be the till's own and hold more than the sale
  // event does.
  if (!id || !sale.store_id || (await db.getFirstAsync('SELECT 1 FROM transactions WHERE id = ?', [id]))) return;
  // No items are passed, because `writeSale` stores the lines in `sale_items` itself.
  await applySyncedTransactionRows(db, transactionStubOf(sale), []);
}

/**
 * Fills the gaps of a sale that never passed through a till. With only `total_cents: 700` it gives
 * a subtotal and total of 700, tax 0, method 'cod' and status 'pending'; with status 'completed'
 * the payment counts as completed too. Amounts use `??`, so a real 0 is kept, while the texts use
 * `||`, so an empty one falls through to the next choice.
 */
function transactionStubOf(sale: ServerRow): ServerRow {
  const total = sale.total_cents ?? sale.total_amount_cents ?? 0;
  const createdAt = sale.created_at || sale.placed_at || sale.updated_at || nowIso();
  return {
    id: sale.id,
    store_id: sale.store_id,
    cashier_id: sale.cashier_id || null,
    customer_id: sale.customer_id || null,
    visit_id: visitIdFromLedgerRow(sale),
    subtotal_cents: sale.subtotal_cents ?? sale.total_cents ?? 0,
    tax_cents: sale.tax_cents ?? 0,
    total_cents: total,
    total_amount_cents: total,
    payment_method: sale.payment_method || 'cod',
    payment_status:
      sale.payment_status || sale.buyer_payment_status || (sale.status === 'completed' ? 'completed' : 'pending'),
    metadata: sale.metadata ?? sale.source ?? null,
    created_at: createdAt,
    updated_at: sale.updated_at || createdAt,
  };
}

/** For a server that sends an order whole. */
export async function saveOrderWithItems(order: ServerRow, items: readonly ServerRow[]): Promise<void> {
  await withDbTransaction(async (db) => {
    // The order goes first: without a store it isn't stored, and its items must not be left behind
    // alone.
    if (!(await upsertOrderFromSync(db, order))) {
      console.warn('[RealtimeSync] Order payload missing store_id, skipping insert', { id: order.id });
      return;
    }
    // Items add to the batch as they are saved, and it is written once after the loop. Without the
    // flush, what they gathered would be lost.
    const batch = createSaleItemProjectionBatch();
    for (const item of items) await upsertOrderItemFromSync(db, item, String(order.id), batch);
    await flushSaleItemProjectionBatch(db, batch);
    console.log(`[RealtimeSync] Saved order ${order.id} with ${items.length} items`);
  }, `socket:order:${order.id}`);
}
