import { withLocalDb } from '@/db';
import { noonOf } from '@/lib/orders/delivery-days';
import { isAtOrPast } from '@/lib/orders/fulfillment-stages';
import { isMarketplacePackingOrder, orderHasFulfillmentDecision } from '@/lib/orders/packing/pages';
import type { OrderReportRecord } from '@/lib/orders/report/row';
import { buildFullSupplyLines, type SupplyLine } from '@/lib/orders/short-pick';
import { standingOf } from '@/lib/orders/stage-change';
import { DeliverySaleStockShortError, deliverySaleStockShortMessage } from '@/lib/sales/stock-shortfall';
import { messageOr } from '@/lib/values/error-message';
import { assertCanMutateOffline } from '@/services/access/offline-policy';
import { writeLocally } from '@/services/local-write';
import { findDeliverySaleStockShortfalls, type PromisedStock } from '@/services/sales/delivery-stock';
import { markBatchPacked } from './batches';
import { readBatchOrders } from './batches/local';
import { commitShortPick, isAlreadyDecided } from './short-pick';
import { readOrderRecords, writeStage } from './stages';

export interface Packing {
  storeId: string;
  actorId: string | null;
  online: boolean;
  orders: readonly OrderReportRecord[];
  /** Proposed to the customer; the delivery schedule locks it. */
  day: Date;
  /** By order. One that is missing is supplied in full. */
  supply: ReadonlyMap<string, readonly SupplyLine[]>;
}

/** Packs the orders of one page, all or none; only their decisions stay after a failure. An error's words are for the packer. */
export async function packOrders(packing: Packing): Promise<{ packed: number; cancelled: number }> {
  await assertCanMutateOffline();
  const promised: PromisedStock = new Map();
  for (const order of packing.orders) await requireStock(order, packing, promised);
  for (const order of packing.orders) await decide(order, packing);
  const packed = await writePacked(packing);
  return { packed, cancelled: packing.orders.length - packed };
}

/** Tells the server of the batches whose last order has been packed. The packer needn't wait for it. */
export async function closeFinishedBatches({ storeId, orders }: Pick<Packing, 'storeId' | 'orders'>): Promise<void> {
  for (const batchId of new Set(orders.flatMap((order) => order.fulfillmentBatchId || []))) {
    // The orders are packed whatever becomes of this, and the warehouse list can mark the batch too.
    await closeFinishedBatch(storeId, batchId).catch((error) =>
      console.warn('[usePackingQueue] markBatchPacked failed', error),
    );
  }
}

/** A decision stands for good, so it must not promise goods that aren't there. */
export async function shortPickOrder(order: OrderReportRecord, lines: readonly SupplyLine[], online: boolean) {
  const { id: saleId, storeId } = order;
  await requireStock(order, { storeId, supply: new Map([[saleId, lines]]) });
  return commitShortPick({ saleId, storeId, lines, online, marketplace: isMarketplacePackingOrder(order) });
}

async function requireStock(
  order: OrderReportRecord,
  { storeId, supply }: Pick<Packing, 'storeId' | 'supply'>,
  promised?: PromisedStock,
): Promise<void> {
  if (isMarketplacePackingOrder(order)) return;
  const supplyLines = supply.get(order.id);
  const check = findDeliverySaleStockShortfalls({ saleId: order.id, storeId, supplyLines, promised });
  const { shortfalls, sourceType } = await check.catch((error) => {
    console.error('[usePackingQueue] pack stock check failed', error);
    throw new Error('Could not check stock for this packing list. Please try again.');
  });
  if (shortfalls.length === 0) return;
  throw new Error(
    [order.customerName, deliverySaleStockShortMessage(shortfalls, sourceType)].filter(Boolean).join(': '),
  );
}

async function decide(order: OrderReportRecord, { storeId, online, supply }: Packing): Promise<void> {
  if (orderHasFulfillmentDecision(order)) return;
  const lines = supply.get(order.id) ?? buildFullSupplyLines(order.items);
  try {
    await commitShortPick({ saleId: order.id, storeId, lines, online, marketplace: isMarketplacePackingOrder(order) });
  } catch (error) {
    if (!isAlreadyDecided(error)) throw new Error(messageOr(error, 'Could not record fulfilled quantities.'));
  }
}

/** Stage and stock in one transaction. Counts the orders that weren't cancelled. */
function writePacked({ storeId, actorId, orders, day }: Packing): Promise<number> {
  const change = { reason: 'packing-page-completed', tables: [], label: `packing:completePage:${orders[0]?.id}` };
  return writeLocally(change, async (write) => {
    let packed = 0;
    for (const order of orders) {
      const result = await writeStage(write, {
        saleId: order.id,
        storeId,
        actorId,
        stage: 'packed',
        expectedDeliveryAt: noonOf(day).toISOString(),
        deliveryDate: { kind: 'proposed' },
        guard: { kind: 'advance_only' },
        push: { kind: 'outbox' },
      });
      if (result.applied || result.stage !== 'cancelled') packed += 1;
    }
    return packed;
  }).catch((error) => {
    if (error instanceof DeliverySaleStockShortError) throw error;
    console.error('[usePackingQueue] Failed to complete packing page', error);
    throw new Error('Failed to complete packing list. Please try again.');
  });
}

async function closeFinishedBatch(storeId: string, batchId: string): Promise<void> {
  const isFinished = await withLocalDb(async (db) => {
    for (const { sale_id } of await readBatchOrders(db, storeId, batchId))
      if (!isAtOrPast(standingOf(await readOrderRecords(db, sale_id)), 'packed')) return false;
    return true;
  });
  if (isFinished) await markBatchPacked(storeId, batchId);
}
