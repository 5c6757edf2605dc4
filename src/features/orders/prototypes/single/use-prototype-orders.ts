/*
 * Loads up to 20 of the store's sales and puts the fixed samples after them. Work done on this
 * screen is kept in a map by order id and laid over both lists at render, so a changed order keeps
 * its place and a reload of the live sales leaves the change standing. Finishing a sample touches
 * that map alone, while a live order goes to the service first and enters the map once the service
 * has not blocked it.
 */
import { useState } from 'react';
import { useLocalData } from '@/components/data';
import { useOneAtATime } from '@/components/data/use-one-at-a-time';
import type { OrdersViewer } from '@/components/orders/use-orders-viewer';
import { showInfo } from '@/components/overlays/alerts';
import { showSuccessToast } from '@/components/overlays/toast';
import { maySeeOrder } from '@/lib/orders/queue/filters';
import { messageOr } from '@/lib/values/error-message';
import { markOrderDelivered } from '@/services/orders/stages';
import { salesService } from '@/services/sales/records';
import { finished, type PrototypeOrder, prototypeOrderOf, SAMPLE_ORDERS } from './prototype-order';

async function loadLiveOrders(viewer: OrdersViewer): Promise<PrototypeOrder[]> {
  const { storeId } = viewer;
  const records = await salesService.getSalesRecords({
    storeId,
    excludeCancelled: true,
    purchasesOnly: true,
    limit: 20,
  });
  // Runs after the limit, so if the viewer may see 6 of the 20 records, 6 orders come back.
  const own = records.filter((record) => maySeeOrder(record, viewer));
  const details = await Promise.all(own.map(({ id }) => salesService.getSaleDetail(storeId, id)));
  // A sale whose detail comes back empty is dropped, but one rejected detail call fails the whole
  // load.
  return details.flatMap((detail) => (detail ? [prototypeOrderOf(detail)] : []));
}

/** The newest sales and the samples, each with what has been done to it on this screen. */
export function usePrototypeOrders(viewer: OrdersViewer) {
  const { storeId, userId, canView, canViewAll } = viewer;
  const live = useLocalData(canView ? `${storeId}:${userId}:${canViewAll}` : null, ['sales'], () =>
    loadLiveOrders(viewer),
  );
  const [changed, setChanged] = useState<Readonly<Record<string, PrototypeOrder>>>({});
  const [isFinishing, run] = useOneAtATime();
  const change = (order: PrototypeOrder) => setChanged((all) => ({ ...all, [order.id]: order }));

  async function finish(order: PrototypeOrder) {
    if (!order.isLiveStoreData) return change(finished(order));
    if (!viewer.canFulfil) return showInfo('Not delivered', 'You need permission to fulfil orders.');
    const result = await markOrderDelivered({
      saleId: order.id,
      storeId,
      actorId: userId,
      isPos: order.channel !== 'Marketplace',
    });
    // A blocked result leaves before change, so the order still shows as unfinished.
    if (result.status === 'blocked') return showInfo('Not delivered', result.message);
    change(finished(order));
    showSuccessToast('Order fulfilled & saved to store ledger!');
  }

  const tellFailure = (error: unknown) =>
    showInfo('Not delivered', messageOr(error, 'Could not finish this order. Try again.'));
  return {
    live,
    orders: [...(live.data ?? []), ...SAMPLE_ORDERS].map((order) => changed[order.id] ?? order),
    isFinishing,
    change,
    // The catch sits inside run, so a failed finish is told to the user and run sees a promise
    // that resolves.
    finish: (order: PrototypeOrder) => run(() => finish(order).catch(tellFailure)),
  };
}
