// @vitest-environment jsdom
import { act, renderHook, waitFor } from '@testing-library/react';
import { expect, it } from 'vitest';
import type { OrdersViewer } from '@/components/orders/use-orders-viewer';
import { markOrderDelivered } from '@/services/orders/stages';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { TINY } from '../../../../server/testing';
import { useServeQueue } from './use-serve-queue';

withOpenTill();
const { storeId, cashier } = TINY;
const MANAGER = {
  ...{ storeId, userId: cashier.id, jobRole: 'manager', loading: false },
  ...{ canView: true, canViewAll: true, canFulfil: true, canTakePayment: true },
} as OrdersViewer;

it('who takes the last money for a delivered order goes on with the next ticket', async () => {
  const order = () => sell(cocoaFor(4000, 'on_account', 4000, { fulfillmentMode: 'deliver_later' }));
  const [delivered, next] = [await order(), await order()];
  await markOrderDelivered({ storeId, saleId: delivered, actorId: null, isPos: true });
  const { result } = renderHook(() => useServeQueue(MANAGER, null, 'serve'));
  await waitFor(() => expect(result.current.tickets).toHaveLength(2));
  act(() => result.current.select(delivered));
  await waitFor(() => expect(result.current.selected?.id).toBe(delivered));
  await act(() => result.current.run(delivered, { type: 'settle', method: 'cash', shownCents: 4000 }));
  await waitFor(() => expect(result.current.tickets).toHaveLength(1));
  expect([result.current.gone, result.current.selected?.id]).toEqual([null, next]);
});
