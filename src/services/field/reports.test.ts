/*
 * Seeds the local database with two reps' visits, their merchandising and stock count activities
 * and one van sale, then reads them back through the report loaders. The own reports must show one
 * rep's work on one business day, while the store's photos cover both reps. The inserted rows are
 * shared by the assertions, so a new row can change several expected results.
 */
import { expect, it } from 'vitest';
import { withSignedInCashier } from '@/services/session/testing';
import { insertRow } from '@/services/sync/background-sync/pull/testing';
import { TINY } from '../../../server/testing';
import {
  loadFieldOwnReport,
  loadOwnMerchandisingReport,
  loadOwnStockCountReport,
  loadStoreMerchandisingPhotos,
} from './reports';

const { storeId, rep, products } = TINY;
withSignedInCashier();

/**
 * Accra keeps UTC, so this day runs from 2024-05-31T00:00Z up to, but not including,
 * 2024-06-01T00:00Z.
 */
const day = { fromDate: '2024-05-31', toDate: '2024-05-31', timezone: 'Africa/Accra' };

it('reads a rep’s own work of the outlet’s day, and everybody’s photos for a manager', async () => {
  const visit = { store_id: storeId, agent_user_id: rep.id, status: 'ended', started_at: '2024-05-31T09:00:00.000Z' };
  const ended_at = '2024-05-31T09:20:00.000Z';
  await insertRow('customers', { id: 'ama', store_id: storeId, name: 'Ama Stores' });
  await insertRow('products', { id: products[0].id, name: products[0].name });
  await insertRow('agent_visits', { id: 'mine', customer_id: 'ama', ended_at, ...visit });
  // The later agent_user_id overrides the one from the spread. No customer 'gone' is stored, which
  // makes the name fall back to 'Stop' below.
  await insertRow('agent_visits', { id: 'theirs', customer_id: 'gone', ended_at, ...visit, agent_user_id: 'other' });
  const photos = (product_ids: string[]) => JSON.stringify({ product_ids, photo_urls: ['https://p/1', 'file:///2'] });
  const activity = (id: string, more = {}) =>
    insertRow('agent_visit_activities', {
      ...{ id, store_id: storeId, visit_id: 'mine', agent_user_id: rep.id, activity_type: 'merchandising' },
      ...{ created_at: '2024-05-31T23:59:00.000Z', payload: photos([products[0].id, 'unknown']), ...more },
    });
  await activity('last minute');
  // Exactly on the exclusive end of the day, so it must stay out, while 23:59 counts.
  await activity('next day', { created_at: '2024-06-01T00:00:00.000Z' });
  await activity('others', { visit_id: 'theirs', agent_user_id: 'other' });
  const lines = [{ product_id: products[0].id, name: 'Cocoa', qty: 3, uom_name: 'Tin' }];
  await activity('count', { activity_type: 'stock_count', payload: JSON.stringify({ lines }) });
  await insertRow('sales', {
    ...{ id: 'van', store_id: storeId, visit_id: 'mine', total_cents: 6000, placed_at: visit.started_at },
    fulfillment_status: 'not_required',
  });

  const own = { storeId, userId: rep.id, ...day };
  const [row, ...others] = await loadOwnMerchandisingReport(own);
  expect(others).toEqual([]);
  expect(row).toMatchObject({ activityId: 'last minute', customerName: 'Ama Stores', agentName: 'You', photoCount: 2 });
  expect(row?.products).toBe(`${products[0].name}, unknown`);
  expect(await loadOwnStockCountReport(own)).toMatchObject([{ product: 'Cocoa', qty: 3, uom: 'Tin' }]);
  // A blank id is refused instead of giving an empty report.
  await expect(loadOwnMerchandisingReport({ ...own, userId: ' ' })).rejects.toThrow('OWN_REPORT_AGENT_REQUIRED');

  const all = await loadStoreMerchandisingPhotos({ storeId, ...day });
  // Both were recorded at the same moment, so the id decides the order.
  expect(all.map(({ activityId, customerName }) => [activityId, customerName])).toEqual([
    ['last minute', 'Ama Stores'],
    ['others', 'Stop'],
  ]);
  const filters = { customerId: 'ama' };
  expect(await loadStoreMerchandisingPhotos({ storeId, ...day, filters })).toHaveLength(1);

  // Without dates the range begins at the earliest day worked, here that of the ended visit.
  expect(await loadFieldOwnReport({ storeId, userId: rep.id, timezone: day.timezone })).toMatchObject({
    ...{ fromDate: '2024-05-31', stops: 1, productiveStops: 1, vanSaleCents: 6000 },
  });
});
