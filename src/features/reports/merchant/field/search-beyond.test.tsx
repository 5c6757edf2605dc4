// @vitest-environment jsdom
import { fireEvent, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import type { MerchantReportQuery } from '@/lib/reports/merchant/query';
import { withSignedInCashier } from '@/services/session/testing';
import { TINY } from '../../../../../server/testing';
import { VisitCollectionsArtifactScreen } from './VisitCollectionsArtifactScreen';

// Vitest lifts vi.mock above the imports, so the screen already gets this router when it loads.
vi.mock('expo-router', () => ({
  ...{ useSegments: () => [], usePathname: () => '/x', useLocalSearchParams: () => ({}), useIsFocused: () => true },
  ...{ useNavigation: () => ({ addListener: () => () => {}, isFocused: () => true }), useSitemap: () => null },
  ...{ useRouter: () => ({}), router: { dismissTo() {}, replace() {}, canGoBack: () => false } },
}));

/**
 * The visit id is the customer's name, so two calls for one customer differ in tender only.
 */
const collection = (customer: string, tender = 'cash') => ({
  ...{ visit_id: customer, customer_name: customer, tender, amount_cents: 900 },
  ...{ business_date: '2026-03-01', recorded_at: '2026-03-01T09:00:00Z', agent_name: 'Yaw' },
});
/**
 * Two payments on one visit, which the row key has to tell apart.
 */
const KOJO = [collection('Kojo'), collection('Kojo', 'momo')];
/** An answer has room for the newest only, and a server may give them no ids. */
vi.mock('@/services/reports/merchant/data', () => ({
  // Only `search` matters here: with it "Kojo of old" takes Ama's place, while both Kojo rows come
  // back again. KOJO is read when the function is called, by which time it has been set.
  fetchMerchantReportData: async (_merchant: string, _report: string, { search }: MerchantReportQuery) => ({
    ...{ row_count: 4, truncated: true, included_outlets: [], agents: [] },
    rows: [...KOJO, collection(search ? 'Kojo of old' : 'Ama')],
  }),
}));

const server = withSignedInCashier();

it('a search for an old collection finds it, though the list has room for newer ones only', async () => {
  // Written before rendering, so that the screen starts with the manager's role.
  server().store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, role: 'manager' }));
  renderOnDevice(<VisitCollectionsArtifactScreen reportId="field_visit_collections" />);
  // Proves that the plain list is up before the search begins.
  await screen.findByText('Ama');
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'kojo' } });
  await screen.findByText('Kojo of old');
  // Text matches whole strings, so "Kojo of old" isn't counted. Repeated hits that were kept would
  // make four instead of 2.
  expect([screen.queryAllByText('Kojo').length, screen.queryByText('Ama')]).toEqual([2, null]);
});
