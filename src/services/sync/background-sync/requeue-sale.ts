import { withLocalDb } from '@/db';
import type { TransactionItemRow, TransactionRow } from '@/db/schema/rows';
import { readRecord } from '@/lib/values/server-row';
import { syncService } from '@/services/sync/sync-service';

type StoredSale = TransactionRow & { sale_key: string | null; items: TransactionItemRow[] };

async function readSale(saleId: string): Promise<StoredSale | null> {
  return withLocalDb(async (db) => {
    const sale = await db.getFirstAsync<Omit<StoredSale, 'items'>>(
      `SELECT till.*, sale.idempotency_key AS sale_key
       FROM transactions till LEFT JOIN sales sale ON sale.id = till.id WHERE till.id = ?`,
      [saleId],
    );
    const sql = 'SELECT * FROM transaction_items WHERE transaction_id = ? AND deleted_at IS NULL';
    return sale && { ...sale, items: await db.getAllAsync<TransactionItemRow>(sql, [saleId]) };
  });
}

/** Queues a sale once more whose outbox row was lost. False when there is no such sale here. */
export async function requeueTransaction(saleId: string): Promise<boolean> {
  const sale = await readSale(saleId);
  if (!sale) {
    console.warn('[transactionService] requeueTransaction: Transaction not found');
    return false;
  }
  if (sale.synced === 1) {
    console.log('[transactionService] requeueTransaction: Transaction already synced');
    return true;
  }
  const entityId = `${sale.store_id}:${saleId}`;
  if (await syncService.hasPending('transactions', entityId)) {
    console.log('[transactionService] requeueTransaction: Transaction already in queue');
    return true;
  }
  console.log('[transactionService] Re-queueing zombie transaction:', saleId);
  const payload = pushPayloadOf(sale);
  await syncService.enqueue({ entityType: 'transactions', entityId, operation: 'create', payload });
  return true;
}

/**
 * The sale as its first outbox row had it, but for its stock movements: those are not sent again. The lines keep their
 * ids, or the server's copies of them would come back as further lines.
 */
function pushPayloadOf(sale: StoredSale): object {
  const { sale_key, items, visit_id, partner_id, price_book_id, ...row } = sale;
  const { idempotency_key, lifecycle_status, version, synced, upload_intent, deleted_at, ...header } = row;
  return {
    type: 'transaction',
    idempotency_key: sale_key || sale.id,
    transaction: { ...header, metadata: readRecord(sale.metadata) ?? {} },
    items: items.map(({ transaction_id, created_at, updated_at, deleted_at: _deleted, ...item }) => {
      const metadata = readRecord(item.metadata) ?? {};
      return { ...item, metadata, sku: metadata.sku, barcode: metadata.barcode };
    }),
    adjustments: [],
  };
}
