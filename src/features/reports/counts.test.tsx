// @vitest-environment jsdom
import { fireEvent, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { cocoaFor, sell, withOpenTill } from '@/services/sales/testing';
import { runSyncCycle } from '@/services/sync/background-sync/engine';
import { useAuthStore } from '@/stores/auth-store';
import { TINY } from '../../../server/testing';
import { undo } from '../../../test/undo';
import { OrderHistoryScreen } from '../sales-history/OrderHistoryScreen';
import { ProductSalesScreen } from '../sales-history/ProductSalesScreen';
import { SalesScreen } from '../sales-history/SalesScreen';
import { StandardMerchantReportArtifactScreen } from './merchant/table/StandardMerchantReportArtifactScreen';
import { SalesByHourScreen } from './sales/SalesByHourScreen';
import { TopCustomersScreen } from './sales/TopCustomersScreen';

/**
 * Vitest moves `vi.mock` above the imports, so the array its factory refers to is hoisted as well.
 * Exported files gather here instead of being written.
 */
const files = vi.hoisted((): { fileName: string; content: string }[] => []);
vi.mock('@/platform/files/export-file', () => ({
  exportTextFile: async (file: (typeof files)[number]) => void files.push(file),
}));
// Lets the screens render outside a navigator: in focus, without parameters and with nowhere to go
// back to.
vi.mock('expo-router', () => ({
  ...{ useSitemap: () => null, useSegments: () => [], usePathname: () => '/x', useLocalSearchParams: () => ({}) },
  ...{ useNavigation: () => ({ addListener: () => () => {}, isFocused: () => true }), useIsFocused: () => true },
  ...{ useRouter: () => ({}), router: { dismissTo() {}, replace() {}, canGoBack: () => false } },
}));

const { storeId } = TINY;
withOpenTill();
// The outlet is chosen before the sale, and the sale is rung before the cycle runs, so that the
// cycle finds it.
beforeEach(async () => {
  useAuthStore.setState({ selectedStore: { id: storeId, name: 'Tiny', is_active: true } });
  await sell(cocoaFor(9000, 'cash'));
  await runSyncCycle('manual');
});
// Empties the very array that the mock pushes to. Left full, it would make `saved` return the file
// of an earlier test, since that reads the first entry.
afterEach(() => void files.splice(0));

/**
 * `waitFor` tries again while the callback rejects, so this waits for the export and fails at its
 * timeout if none comes.
 */
const saved = () => vi.waitFor(() => files[0]?.content ?? Promise.reject(new Error('There is no file.')));

it.each([
  ['a till’s report', <SalesByHourScreen key="1" />],
  ['a report over all outlets', <StandardMerchantReportArtifactScreen key="2" reportId="sales_by_hour" />],
  ['what was sold by product', <ProductSalesScreen key="3" />],
])('the file of %s says what it counts, as its page does', async (_, page) => {
  renderOnDevice(page);
  // `findAllByText` rejects when nothing matches, so there is a sentence to compare by the time
  // the file is read.
  const [counts] = await screen.findAllByText(/^Counts /);
  fireEvent.click(await screen.findByRole('button', { name: 'More actions' }));
  fireEvent.click(await screen.findByText(/CSV/));
  expect(await saved()).toContain(counts?.textContent);
});

it('says of the sales that it lists only what is so, also of one on account of which goods came back', async () => {
  const saleId = await sell(cocoaFor(7000, 'on_account'));
  await undo('return_some', saleId, null, 1);
  // The sale on account was rung after the cycle in `beforeEach`, so another one runs before the
  // screen is drawn.
  await runSyncCycle('manual');
  renderOnDevice(<TopCustomersScreen />);
  // 125.00 fits the 90.00 in cash plus 70.00 on account, less 35.00 for the goods that came back.
  expect((await screen.findAllByText('₵125.00')).length).toBeGreaterThan(0);
  const counts = screen.getByText(/^Counts sales/).textContent;
  expect(counts).toContain('paid, wholly or in part, or of which goods came back');
  expect(counts).not.toContain('Sales still wholly owed');
});

it.each([
  ['sales', <SalesScreen key="1" />],
  ['orders', <OrderHistoryScreen key="2" />],
])('the file of %s says how much of its totals was cancelled', async (_, page) => {
  const later = { fulfillmentMode: 'deliver_later', fulfillment_mode: 'deliver_later' };
  // The sale must be finished first, as its id is what gets cancelled. Its 7000 cents are the
  // ₵70.00 looked for in the file.
  await undo('cancel_whole_order', await sell(cocoaFor(7000, 'cod', 7000, later)), null);
  renderOnDevice(page);
  fireEvent.click(await screen.findByRole('button', { name: 'More actions' }));
  fireEvent.click(await screen.findByText(/CSV/));
  expect(await saved()).toContain('take ₵70.00 off the total');
});

it('the file of a report over all outlets holds the rows that a search left', async () => {
  renderOnDevice(<StandardMerchantReportArtifactScreen reportId="stock_on_hand" />);
  // Waiting for a row that the search will remove makes sure that the list was filled before it is
  // narrowed.
  await screen.findByText('Sugar 1 kg');
  // It is also in the name of the outlet, which a page about one outlet says only at its head.
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'p' } });
  fireEvent.click(await screen.findByRole('button', { name: 'More actions' }));
  fireEvent.click(await screen.findByText(/CSV/));
  const file = await saved();
  // Of the three names only "Bar soap" has a "p". One comparison shows both that its row was kept
  // and that the others are gone.
  expect(['Bar soap', 'Sugar', 'Cocoa'].filter((name) => file.includes(name))).toEqual(['Bar soap']);
});
