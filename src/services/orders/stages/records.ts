import type { ReadDb } from '@/db';
import { updateOneRow } from '@/db/one-row';
import type { OrderRow, SaleRow, TransactionRow } from '@/db/schema/rows';
import { nowIso } from '@/lib/dates/time';
import { readRecord } from '@/lib/values/server-row';
import type { LocalWrite } from '@/services/local-write';
import { getMetadata, upsertMetadata } from '@/services/local-write/metadata';
import { queueSaleUpdate, readPushLines, readTillSale } from '@/services/sales/recording/push-payload';

// An order stands in up to three records with one id. Whatever changes its way to the customer changes them together.

export interface OrderRecords {
  saleId: string;
  storeId: string;
  order: OrderRow | null;
  sale: SaleRow | null;
  till: TransactionRow | null;
  metadata: Record<string, unknown>;
}

export async function readOrderRecords(db: ReadDb, saleId: string): Promise<OrderRecords> {
  const order = await db.getFirstAsync<OrderRow>('SELECT * FROM orders WHERE id = ?', [saleId]);
  const sale = await db.getFirstAsync<SaleRow>('SELECT * FROM sales WHERE id = ?', [saleId]);
  const till = await readTillSale(db, saleId);
  const storeId = sale?.store_id ?? till?.store_id ?? order?.store_id;
  if (!storeId) throw new Error('Sale not found');
  return { saleId, storeId, order, sale, till, metadata: readRecord(till?.metadata ?? sale?.metadata) ?? {} };
}

type Columns = Record<string, string | number | null>;

export interface RecordChanges {
  order: Columns;
  sale: Columns;
  metadata: Record<string, unknown>;
}

interface Sending {
  /** "leading" is the order where there is one, else the till's two records: the server carries a stage to the others. */
  queue: 'none' | 'leading' | 'all';
  actorId?: string | null;
}

export async function saveOrderRecords(
  write: LocalWrite,
  stored: OrderRecords,
  changes: RecordChanges,
  { queue, actorId }: Sending,
): Promise<void> {
  const { db } = write;
  const { saleId, order, sale, till } = stored;
  const updated_at = nowIso();
  const metadata = JSON.stringify(changes.metadata);
  const queuesSale = queue === 'all' || (queue === 'leading' && !order);

  if (order) {
    const columns = { ...changes.order, updated_at, version: (order.version ?? 0) + 1 };
    await updateOneRow(db, 'orders', saleId, columns);
    // The office may have moved the delivery meanwhile: the day goes along only where this change sets it.
    const { expected_delivery_at: _day, ...known } = order;
    if (queue !== 'none') await queueOrder(write, { ...known, ...columns }, actorId);
  }
  if (till) {
    await updateOneRow(db, 'transactions', saleId, { metadata, updated_at });
    if (queuesSale) await queueSaleUpdate(write, saleId, { items: await readPushLines(db, saleId) });
  }
  if (sale) {
    // The version stays the server's: raised here, it would keep the server's next copy out, a cancel too.
    const columns = { ...changes.sale, ...(!till && { metadata }), updated_at };
    await updateOneRow(db, 'sales', saleId, { ...columns, ...(queue !== 'none' && { synced: 0 }) });
    const { synced, ...payload } = { ...sale, ...columns };
    if (queuesSale) await write.enqueue({ entityType: 'sales', entityId: saleId, operation: 'update', payload });
  }
  write.touch(['transactions', 'sales', 'orders']);
}

async function queueOrder(
  write: LocalWrite,
  order: Omit<OrderRow, 'expected_delivery_at'> & { version: number; updated_at: string },
  actorId?: string | null,
) {
  const record = { entityType: 'orders', entityId: order.id } as const;
  await write.enqueue({ ...record, operation: 'update', payload: order });
  const known = await getMetadata(record.entityType, record.entityId, write.db);
  const change = { version: order.version, lastModifiedAt: order.updated_at, lastModifiedBy: actorId };
  await upsertMetadata({ ...record, ...change, checksum: known?.checksum }, write.db);
}
