// @vitest-environment jsdom
import { renderHook, screen, waitFor } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { getLocalDb } from '@/db';
import { roleCan } from '@/lib/permissions/catalogue';
import { commitShortPick } from '@/services/orders/short-pick';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { readRow } from '@/services/sync/background-sync/pull/testing';
import { storeService } from '@/services/sync/store';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../../server/testing';
import { undo } from '../../../../test/undo';
import { useOrderReport } from '../frame/use-order-report';
import { SALES_VIEW } from '../frame/views';
import { SaleDetail } from './SaleDetail';
import { useSaleActions } from './use-sale-actions';

// The permissions are those the catalogue really gives an agent, so a change to that role can
// change what these tests see.
vi.mock('@/components/access/use-permission', () => ({
  usePermission: () => ({
    can: (resource: string, action: string) => roleCan('agent', resource, action),
    ...{ loading: false, role: 'agent', gateRole: 'agent' },
  }),
}));
// With every screen present, "Open in Orders" depends on the fulfilment stage alone.
vi.mock('@/components/navigation/use-screen-exists', () => ({ useScreenExists: () => () => true }));
const { storeId, cashier, customerId, walkInId } = TINY;
withOpenTill();

// The sale is rung up during the shift, but its `placed_at` is then moved to before the shift
// began. Undo must still be offered, for which `mayUndo` goes by the row's `createdAt`.
it('offers a sales rep to undo the day’s first sale, also where the server dates it before their fast phone', async () => {
  useAuthStore.setState({ selectedStore: await storeService.getLocalStore(storeId) });
  const db = await getLocalDb();
  const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();
  // The shift began one minute ago.
  await db.runAsync(
    `INSERT INTO agent_duty_sessions (id, store_id, agent_user_id, status, checkin_at) VALUES ('day', ?, ?, 'open', ?)`,
    [storeId, cashier.id, minutesAgo(1)],
  );
  const saleId = await sell(cocoaFor(1000, 'cash'));
  // Thirty minutes ago, so 29 minutes before the shift began.
  await db.runAsync('UPDATE sales SET placed_at = ? WHERE id = ?', [minutesAgo(30), saleId]);
  const { result } = renderHook(() => {
    const report = useOrderReport({ ...SALES_VIEW, preset: 'all' });
    const { actionsOf } = useSaleActions(report);
    return report.rows.map((row) => actionsOf(row).common.map(({ label }) => label));
  });
  // Exactly one row is expected, but its buttons may include others, as "Timeline" and "Receipt"
  // are always there. The wait covers the loading of report and shift.
  await waitFor(() => expect(result.current).toEqual([expect.arrayContaining(['Undo sale'])]));
});

it('offers the payments on an account only of a customer who has one', async () => {
  useAuthStore.setState({ selectedStore: await storeService.getLocalStore(storeId) });
  await sell(cocoaFor(1000, 'cash'));
  await sell(cocoaFor(1000, 'cash', 1000, { customer_id: walkInId, isWalkIn: true }));
  const { result } = renderHook(() => {
    const report = useOrderReport({ ...SALES_VIEW, preset: 'all' });
    const { actionsOf } = useSaleActions(report);
    // The customer id comes first in each list, so that the expectation shows whose actions they
    // are.
    return report.rows.map((row) => [row.customerId, ...actionsOf(row).rare.map(({ label }) => label)]);
  });
  // The later sale, to the walk-in customer, is listed first. The lists are compared whole, so
  // this also proves that neither "Edit order" nor "Open in Orders" is offered for these finished
  // sales.
  await waitFor(() => expect(result.current).toEqual([[walkInId], [customerId, 'Payments']]));
});

/**
 * Keeps the report hook mounted around the details, so that they are drawn again when a later
 * write changes the report.
 */
function Details() {
  const report = useOrderReport({ ...SALES_VIEW, preset: 'all' });
  const { actionsOf } = useSaleActions(report);
  return report.rows.map((row) => <SaleDetail key={row.id} report={report} row={row} actions={actionsOf(row)} />);
}

// 4000 cents are paid up front for two pieces and one is picked: 20.00 was paid for goods that
// never came. Nothing is owed by the buyer, yet the notice has to appear.
it('says also of a paid sale what was paid for goods that never came, until that is given back', async () => {
  useAuthStore.setState({ selectedStore: await storeService.getLocalStore(storeId) });
  const saleId = await sell(cocoaFor(4000, 'cash', 4000, { fulfillmentMode: 'deliver_later' }));
  const item = await readRow('sale_items', `sale_id = '${saleId}'`);
  const lines = [{ itemId: String(item?.id), fulfilledSelectedQuantity: 1 }];
  await commitShortPick({ storeId, saleId, lines, marketplace: false, online: false });
  renderOnDevice(<Details />);
  await screen.findByText(/^₵20\.00 was paid for goods that aren't supplied\./);
  // Cancelling the whole order gives the money back, which must take the notice away without a new
  // render from the test.
  await undo('cancel_whole_order', saleId, 'cash');
  // `queryByText` answers null for a missing text where `getByText` would throw, so it can wait
  // for something to disappear.
  await waitFor(() => expect(screen.queryByText(/aren't supplied/)).toBeNull());
});
