import type { ReadDb } from '@/db';
import type { TransactionItemRow, TransactionRow } from '@/db/schema/rows';
import { readRecord } from '@/lib/values/server-row';
import type { LocalWrite } from '@/services/local-write';

// A stored sale in the form in which the server takes it.

export const saleEntityId = ({ id, store_id }: Pick<TransactionRow, 'id' | 'store_id'>): string =>
  store_id ? `${store_id}:${id}` : id;

export const readTillSale = (db: ReadDb, saleId: string): Promise<TransactionRow | null> =>
  db.getFirstAsync('SELECT * FROM transactions WHERE id = ?', [saleId]);

export function pushHeaderOf(sale: TransactionRow) {
  const { idempotency_key, lifecycle_status, version, synced, upload_intent, deleted_at, ...header } = sale;
  return {
    ...header,
    subtotal_cents: sale.subtotal_cents ?? 0,
    tax_cents: sale.tax_cents ?? 0,
    total_cents: sale.total_cents ?? sale.total_amount_cents ?? 0,
    total_amount_cents: sale.total_amount_cents ?? sale.total_cents ?? 0,
    metadata: readRecord(sale.metadata) ?? {},
  };
}

/** The lines keep their ids, or the server's copies of them would come back as further lines. */
export async function readPushLines(db: ReadDb, saleId: string): Promise<object[]> {
  const sql = 'SELECT * FROM transaction_items WHERE transaction_id = ? AND deleted_at IS NULL ORDER BY rowid';
  const lines = await db.getAllAsync<TransactionItemRow>(sql, [saleId]);
  return lines.map(({ transaction_id, created_at, updated_at, deleted_at, ...line }) => {
    const metadata = readRecord(line.metadata) ?? {};
    return { ...line, metadata, sku: metadata.sku, barcode: metadata.barcode };
  });
}

/** Queues the till's record as it stands now. False when this device has none. */
export async function queueSaleUpdate(
  write: LocalWrite,
  saleId: string,
  { items = [], adjustments = [] }: { items?: readonly object[]; adjustments?: readonly object[] } = {},
): Promise<boolean> {
  const sale = await readTillSale(write.db, saleId);
  if (!sale) return false;
  await write.enqueue({
    entityType: 'transactions',
    entityId: saleEntityId(sale),
    operation: 'update',
    payload: { type: 'transaction', transaction: pushHeaderOf(sale), items, adjustments },
  });
  return true;
}
