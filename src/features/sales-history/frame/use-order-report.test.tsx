// @vitest-environment jsdom
import { act, renderHook, waitFor } from '@testing-library/react';
import { beforeEach, expect, it, vi } from 'vitest';
import { getLocalDb } from '@/db';
import { calendarYmd } from '@/lib/dates/calendar-date';
import { deliveryDateOf } from '@/lib/orders/report/wording';
import { customRangeId } from '@/lib/reports/date-range-id';
import { confirmDeliveryDate } from '@/services/orders/delivery';
import { loadOrderQueue } from '@/services/orders/queue';
import { markOrderDelivered } from '@/services/orders/stages';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../../server/testing';
import { useOrderReport } from './use-order-report';
import { DELIVERY_SCHEDULE_VIEW, SALES_VIEW } from './views';

vi.mock('@/lib/orders/report/window', async (original) => ({
  ...(await original<object>()),
  ORDER_REPORT_DEFAULT_MAX_ROWS: 3,
}));

// A Wednesday.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2027-03-10T10:00:00Z') }));
withOpenTill();
const { storeId, cashier } = TINY;
const dayAt = (offset: number) => new Date(Date.now() + offset * 86_400_000);

it('lists the deliveries of the chosen days, however many came after them', async () => {
  useAuthStore.setState({ selectedStore: await storeService.getLocalStore(storeId) });
  const db = await getLocalDb();
  for (const offset of [-9, -2, -2, -2, 0]) {
    const saleId = await sell(cocoaFor(1000, 'cash', 1000, { fulfillmentMode: 'deliver_later' }));
    await confirmDeliveryDate(saleId, dayAt(offset));
    await markOrderDelivered({ storeId, actorId: cashier.id, saleId, isPos: true });
    await db.runAsync('UPDATE sales SET placed_at = ? WHERE id = ?', [dayAt(offset).toISOString(), saleId]);
  }
  const { result } = renderHook(() => useOrderReport(DELIVERY_SCHEDULE_VIEW));
  const listed = () => result.current.rows.map((order) => deliveryDateOf(order)?.slice(0, 10));
  const day = calendarYmd(dayAt(-9));
  act(() => {
    result.current.setFilters((filters) => ({ ...filters, statuses: ['delivered'] }));
    result.current.setPeriod(customRangeId({ start: day, end: day }));
  });
  await waitFor(() => expect(listed()).toEqual([day]));
});

it.each(['thisWeek', 'thisMonth'])(
  '%s also has what goes out after today, and “Out for delivery” not',
  async (period) => {
    useAuthStore.setState({ selectedStore: await storeService.getLocalStore(storeId) });
    const db = await getLocalDb();
    const ids: string[] = [];
    for (const offset of [-1, 1, 22]) {
      const saleId = await sell(cocoaFor(1000, 'on_account', 1000, { fulfillmentMode: 'deliver_later' }));
      await db.runAsync("UPDATE sales SET fulfillment_status = 'packed' WHERE id = ?", [saleId]);
      await confirmDeliveryDate(saleId, dayAt(offset));
      ids.push(saleId);
    }
    const { result } = renderHook(() => useOrderReport(DELIVERY_SCHEDULE_VIEW));
    act(() => result.current.setPeriod(period));
    await waitFor(() => expect(result.current.rows.map(({ id }) => id).sort()).toEqual(ids.slice(0, 2).sort()));

    // Its rows show no day, and are marked as delivered all at once.
    const onTheirWay = { storeId, fulfillmentStatus: 'shipped', fulfilmentQueueOnly: true };
    const queue = await loadOrderQueue(onTheirWay, period, { timezone: 'UTC', currencyCode: 'GHS' });
    expect(queue.map(({ id }) => id)).toEqual(ids.slice(0, 1));
  },
);

it('finds a receipt by its number, however many were sold since', async () => {
  useAuthStore.setState({ selectedStore: await storeService.getLocalStore(storeId) });
  const saleId = await sell(cocoaFor(1000, 'cash'));
  vi.setSystemTime(dayAt(1));
  for (let count = 0; count < 4; count++) await sell(cocoaFor(1000, 'cash'));
  const { result } = renderHook(() => useOrderReport(SALES_VIEW));
  act(() => {
    result.current.setPeriod('all');
    result.current.setSearch(`#${saleId.slice(-6).toUpperCase()}`);
  });
  await waitFor(() => expect(result.current.rows.map(({ id }) => id)).toEqual([saleId]));
  // The number of a phone has the same signs.
  act(() => result.current.setSearch('240000'));
  await waitFor(() => expect(result.current.rows).toHaveLength(3));
});
