import { withLocalDb } from '@/db';
import type { SupplyLine } from '@/lib/orders/short-pick';
import { findDeliverySaleStockShortfalls } from '@/services/sales/delivery-stock';
import { getLocalAgentBagLocationId } from '@/services/stock/places';
import { runningVisit } from '@/stores/cart';
import type { SaleTransitionRequest } from './write-stage';

type Handover = Pick<SaleTransitionRequest, 'saleId' | 'storeId' | 'stage'> & { supplyLines?: readonly SupplyLine[] };

/**
 * What a rep hands over to the customer whom they are visiting belongs to that visit, whichever page is used. Unpacked
 * goods come out of the van if it holds them all, else from the order's own place.
 */
export async function atRunningVisit({
  stage,
  ...order
}: Handover): Promise<Pick<SaleTransitionRequest, 'stock' | 'fulfillmentVisitId'>> {
  const visit = runningVisit(await readCustomerId(order.saleId));
  if (!visit) return {};
  // The rep may have been given another van since the visit began.
  const locationId = visit.ownerUserId && (await getLocalAgentBagLocationId(order.storeId, visit.ownerUserId));
  const van = { locationId, sourceType: 'agent_bag' } as const;
  const holdsAll = locationId && (await findDeliverySaleStockShortfalls({ ...order, ...van })).shortfalls.length === 0;
  return { ...(holdsAll && { stock: van }), ...(stage === 'delivered' && { fulfillmentVisitId: visit.visitId }) };
}

const readCustomerId = (saleId: string): Promise<string | null> =>
  withLocalDb(async (db) => {
    const sale = await db.getFirstAsync<{ customer_id: string | null }>('SELECT customer_id FROM sales WHERE id = ?', [
      saleId,
    ]);
    return sale?.customer_id ?? null;
  });
