// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { renderOnDevice } from '@/components/testing';
import { withSignedInCashier } from '@/services/session/testing';
import { TINY } from '../../../../../server/testing';
import { P1ArtifactScreen } from './P1ArtifactScreen';

// Vitest lifts this call above the imports, so the screen is loaded with this router. addListener
// returns a function because its callers unsubscribe with it.
vi.mock('expo-router', () => ({
  ...{ useSegments: () => [], usePathname: () => '/x', useLocalSearchParams: () => ({}), useIsFocused: () => true },
  ...{ useNavigation: () => ({ addListener: () => () => {}, isFocused: () => true }), useSitemap: () => null },
  ...{ useRouter: () => ({}), router: { dismissTo() {}, replace() {}, canGoBack: () => false } },
}));

/**
 * Serves two reports that must each pick another figure from it: 87 for attendance, 23 for visits.
 */
const MANSA = { agent_name: 'Mansa', attendance_pct: 87, ended_visits: 23 };
const COUNTED = { product: 'Millet flour', qty: 5, uom: 'bag' };
/**
 * The quantities differ from each other, so a figure taken from the wrong field fails the match.
 * 9464 cents read as 94.64.
 */
const FLOUR = { product: 'Millet flour', on_hand: 7, net_qty: 10, days_of_cover: 23, estimated_cost_value_cents: 9464 };
/**
 * Hoisted, as the mock below is lifted above ordinary constants and couldn't reach them. It is
 * read when the screen fetches, so a test fills it before rendering.
 */
const answer = vi.hoisted(() => ({ row: {}, about: {} }));
// What a test puts in about is spread last and wins over the defaults. It stays set for the tests
// that follow.
vi.mock('@/services/reports/merchant/data', () => ({
  fetchMerchantReportData: async () => ({
    ...{ row_count: 1, included_outlets: [], agents: [], rows: [answer.row] },
    ...answer.about,
  }),
}));

const server = withSignedInCashier();

// A text need only occur in the cell, name included, while /^7$/ demands the bare number and would
// fail on “On hand: 7”.
it.each([
  ['field_target_attainment', MANSA, 'Attendance: 87%'],
  ['agent_visits', MANSA, 'Visits: 23'],
  ['cover_reorder', FLOUR, 'Days of cover: 23'],
  ['stock_on_hand', FLOUR, /^7$/],
  ['field_stock_count', COUNTED, /^5$/],
  ['dead_stock', FLOUR, /94\.64$/],
])('on a phone a row of %s says beside its name what people came for', async (reportId, row, figure) => {
  server().store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, role: 'manager' }));
  // jsdom lays nothing out, so the width of a phone is set by hand before rendering. configurable
  // lets the next case define it again.
  vi.stubGlobal('innerWidth', 360);
  Object.defineProperty(document.documentElement, 'clientWidth', { value: 360, configurable: true });
  answer.row = row;
  renderOnDevice(<P1ArtifactScreen reportId={reportId} />);
  const name = await screen.findByText(/^(Mansa|Millet flour)$/);
  // The figure is looked for in the element after the name's parent, so this hangs on how a row is
  // nested.
  expect(name.parentElement?.nextElementSibling?.textContent).toMatch(figure);
});

it('says on a phone for how long somebody owes, beside how much', async () => {
  server().store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, role: 'manager' }));
  const person = { customer_name: 'Mansa', store_name: 'Osu', phone: '0244123456' };
  answer.row = { ...person, outstanding_cents: 9464, age_label: '40 days' };
  renderOnDevice(<P1ArtifactScreen reportId="debtors" />);
  const name = await screen.findByText('Mansa');
  // textContent joins the two texts without a space: “94.64” and “40 days” become “94.6440 days”.
  // The end of the pattern makes the age come last.
  expect(name.parentElement?.parentElement?.textContent).toMatch(/94\.6440 days$/);
});

it('names the days that it compares, and counts no product once for each outlet', async () => {
  server().store.change({}, (write) => write.put('store_members', { id: TINY.cashier.memberId, role: 'manager' }));
  answer.row = FLOUR;
  const included_outlets = [{ store_id: 'osu' }, { store_id: 'makola' }];
  // Two outlets, so that 510 rows can't be taken for 510 products.
  answer.about = { row_count: 510, included_outlets, comparison: { note: 'Compared with December' } };
  renderOnDevice(<P1ArtifactScreen reportId="stock_on_hand" />);
  await screen.findByText(/Compared with December/);
  // Checked only after the awaited note has appeared. Before the answer is drawn the number would
  // be absent anyway, and the test would prove nothing.
  expect(screen.queryByText('510')).toBeNull();
});
