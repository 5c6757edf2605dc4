import { updateOneRow } from '@/db/one-row';
import type { OrderRow, SaleRow } from '@/db/schema/rows';
import { nowIso } from '@/lib/dates/time';
import { buildLockedDeliveryMetadata } from '@/lib/orders/delivery-metadata';
import { type DeliverySettlement, paymentStatusForSettlement } from '@/lib/orders/delivery-settlement';
import { STAGE_ORDER } from '@/lib/orders/fulfillment-stages';
import { readRecord } from '@/lib/values/server-row';
import { wordOf } from '@/lib/values/words';
import { writeLocally } from '@/services/local-write';
import { upsertMetadata } from '@/services/local-write/metadata';
import { queueSaleUpdate, readTillSale } from '@/services/sales/recording/push-payload';

// The day and the fee of a delivery. None of this touches what the goods cost.

interface StoredDelivery {
  order: OrderRow | null;
  sale: SaleRow | null;
  metadata: Record<string, unknown>;
}

interface DeliveryChange {
  order: Record<string, string | number | null>;
  sale: Record<string, string | number | null>;
  metadata: Record<string, unknown>;
}

/** Writes and queues each of the sale's three records that this device has. */
function changeDelivery(
  saleId: string,
  label: string,
  decide: (stored: StoredDelivery, now: string) => DeliveryChange,
) {
  const tables = ['orders', 'sales', 'transactions'];
  return writeLocally(
    { reason: 'delivery-changed', tables, label: `orderReport:${label}:${saleId}` },
    async (write) => {
      const { db } = write;
      const order = await db.getFirstAsync<OrderRow>('SELECT * FROM orders WHERE id = ?', [saleId]);
      const sale = await db.getFirstAsync<SaleRow>('SELECT * FROM sales WHERE id = ?', [saleId]);
      const till = await readTillSale(db, saleId);
      if (!order && !sale && !till) throw new Error('Sale not found');
      const updated_at = nowIso();
      const change = decide({ order, sale, metadata: readRecord(till?.metadata ?? sale?.metadata) ?? {} }, updated_at);
      const metadata = JSON.stringify(change.metadata);

      if (order) {
        const columns = { ...change.order, updated_at, version: (order.version ?? 0) + 1 };
        await updateOneRow(db, 'orders', saleId, columns);
        await write.enqueue({
          entityType: 'orders',
          entityId: saleId,
          operation: 'update',
          payload: { ...order, ...columns },
        });
        await upsertMetadata(
          { entityType: 'orders', entityId: saleId, version: columns.version, lastModifiedAt: updated_at },
          db,
        );
      }
      if (till) {
        await updateOneRow(db, 'transactions', saleId, { metadata, updated_at, synced: 0 });
        await queueSaleUpdate(write, saleId);
      }
      if (sale) {
        const columns = {
          ...change.sale,
          metadata: till ? sale.metadata : metadata,
          updated_at,
          version: (sale.version ?? 0) + 1,
        };
        await updateOneRow(db, 'sales', saleId, { ...columns, synced: 0 });
        const { synced, ...payload } = { ...sale, ...columns };
        await write.enqueue({ entityType: 'sales', entityId: saleId, operation: 'update', payload });
      }
    },
  );
}

export function saveDeliverySettlement(
  saleId: string,
  settlement: Exclude<DeliverySettlement, 'unset'>,
  { markCollected = false } = {},
): Promise<void> {
  return changeDelivery(saleId, 'deliverySettlement', ({ order, sale, metadata }, now) => {
    const before = sale?.delivery_payment_status ?? order?.delivery_payment_status;
    const status = markCollected ? 'collected' : paymentStatusForSettlement(settlement, before);
    const columns = { delivery_settlement: settlement, delivery_payment_status: status };
    const said = { deliverySettlement: settlement, deliveryPaymentStatus: status, deliverySettlementUpdatedAt: now };
    return { order: columns, sale: columns, metadata: { ...metadata, ...columns, ...said } };
  });
}

export function saveDeliveryFee(saleId: string, feeCents: number): Promise<void> {
  return changeDelivery(saleId, 'deliveryFee', ({ metadata }) => {
    if (!Number.isSafeInteger(feeCents) || feeCents < 0) throw new Error('Enter a delivery fee of 0 or more.');
    const columns = { shipping_cents: feeCents };
    return { order: columns, sale: columns, metadata: { ...metadata, ...columns, shippingCents: feeCents } };
  });
}

/** At noon, so that the moment lies on that day in the zones around the device's too. A packed order is then on its way. */
export function confirmDeliveryDate(saleId: string, day: Date): Promise<void> {
  return changeDelivery(saleId, 'lockDeliveryDate', ({ order, sale, metadata }) => {
    const expectedAt = new Date(new Date(day).setHours(12, 0, 0, 0)).toISOString();
    const before = sale?.fulfillment_status ?? order?.fulfillment_status ?? metadata.fulfillmentStatus;
    const locked = buildLockedDeliveryMetadata({ ...metadata, fulfillmentStatus: before }, expectedAt);
    const stage = wordOf(locked.fulfillmentStatus);
    const status = stage === 'shipped' ? 'shipped' : (order?.status ?? 'processing');
    return {
      order: { expected_delivery_at: expectedAt, fulfillment_status: stage, status },
      sale: { fulfillment_status: stage, lifecycle_status: lifecycleAt(stage, sale?.lifecycle_status ?? null) },
      metadata: locked,
    };
  });
}

/** A date doesn't bring a cancelled or returned sale back. */
function lifecycleAt(stage: string, before: string | null): string | null {
  if (before && !['open', 'completed'].includes(before)) return before;
  if (stage === 'delivered' || stage === 'fulfilled') return 'completed';
  return STAGE_ORDER.some((open) => open === stage) ? 'open' : before;
}
