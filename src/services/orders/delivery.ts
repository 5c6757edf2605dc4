import { nowIso } from '@/lib/dates/time';
import { noonOf } from '@/lib/orders/delivery-days';
import { type DeliverySettlement, paymentStatusForSettlement } from '@/lib/orders/delivery-settlement';
import { ORDER_CANCELLED_MESSAGE, standingOf } from '@/lib/orders/stage-change';
import { writeLocally } from '@/services/local-write';
import { type OrderRecords, type RecordChanges, readOrderRecords, saveOrderRecords } from './stages/records';
import { writeStage } from './stages/write-stage';

// The day and the fee of a delivery. None of this touches what the goods cost.

const changeOf = (saleId: string, label: string) => ({
  reason: 'delivery-changed',
  tables: [],
  label: `orderReport:${label}:${saleId}`,
});

function changeDelivery(saleId: string, label: string, decide: (stored: OrderRecords, now: string) => RecordChanges) {
  return writeLocally(changeOf(saleId, label), async (write) => {
    const stored = await readOrderRecords(write.db, saleId);
    await saveOrderRecords(write, stored, decide(stored, nowIso()), { queue: 'all' });
  });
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

/**
 * The fee came together with the money for the order. That money is recorded by now: told of a failure, somebody would ask
 * for it again.
 */
export const noteDeliveryFeeTaken = (saleId: string): Promise<void> =>
  saveDeliverySettlement(saleId, 'store_collect', { markCollected: true }).catch((error) =>
    console.error('[Delivery] The fee was not marked collected', saleId, error),
  );

export function saveDeliveryFee(saleId: string, feeCents: number): Promise<void> {
  return changeDelivery(saleId, 'deliveryFee', ({ metadata }) => {
    if (!Number.isSafeInteger(feeCents) || feeCents < 0) throw new Error('Enter a delivery fee of 0 or more.');
    const columns = { shipping_cents: feeCents };
    return { order: columns, sale: columns, metadata: { ...metadata, ...columns, shippingCents: feeCents } };
  });
}

/** A packed order is then on its way; any other stays where it is. */
export function confirmDeliveryDate(saleId: string, day: Date): Promise<void> {
  return writeLocally(changeOf(saleId, 'lockDeliveryDate'), async (write) => {
    const stored = await readOrderRecords(write.db, saleId);
    const standing = standingOf(stored);
    if (standing === 'cancelled') throw new Error(ORDER_CANCELLED_MESSAGE);
    await writeStage(write, {
      saleId,
      storeId: stored.storeId,
      stage: standing === 'packed' ? 'shipped' : standing,
      expectedDeliveryAt: noonOf(day).toISOString(),
      deliveryDate: { kind: 'locked' },
      push: { kind: 'outbox' },
    });
  });
}
