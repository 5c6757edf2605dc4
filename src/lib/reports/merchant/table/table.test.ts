/*
 * Pins down what report cells, columns, searches, the aging page and the rows of visit collections
 * give, by calling the functions directly on small rows made by hand. Cells are checked from a
 * table of row, key and expected text, and the later tests pass rows from one function to the
 * next. Expected amounts in cells go through formatCurrency as well, so these cases fix the cents
 * and not how a currency looks.
 */
import { expect, it } from 'vitest';
import { formatDwellSeconds, visitDwellSeconds, visitMapCoords } from '@/lib/field/visit-map';
import { formatCurrency } from '@/lib/money';
import { agingPdfHtml } from './aging-page';
import { formatP1CellValue, hasReportColumn } from './cells';
import { specFor } from './columns';
import { reportRowFinder } from './search';
import {
  filterVisitCollectionPatternRows,
  filterVisitCollectionsBySearch,
  type VisitCollectionRow,
  visitCollectionsClockLabel,
  visitCollectionsKpiCounts,
  visitCollectionsRowSubtitle,
  visitCollectionsSumCents,
} from './visit-collections';

const money = (cents: number) => formatCurrency(cents, 'GHS');

// The averages hold the edges: no visits gives 0, 1001 over 2 is 500.5 and becomes 501, and -1001
// over 2 becomes -500, so a half goes upwards on both sides of zero. For ordered_cost the row has
// two likely fields, and total_cost_cents has to win.
it.each([
  [{ cost_available: false, unit_cost_cents: 400 }, 'unit_cost', 'Missing'],
  [{ cost_available: true, unit_cost_cents: 400 }, 'unit_cost', money(400)],
  [{ visit_count: 0, net_merchandise_cents: 900 }, 'basket', money(0)],
  [{ visit_count: 2, net_merchandise_cents: 1001 }, 'basket', money(501)],
  [{ visit_count: 2, net_merchandise_cents: -1001 }, 'basket', money(-500)],
  [{ total_cost_cents: 70, ordered_cost_cents: 5 }, 'ordered_cost', money(70)],
  [{ amount_cents: 'abc' }, 'amount', money(0)],
  [{ strike_rate: null }, 'strike_rate', 'n/a'],
  [{ strike_rate: 0 }, 'strike_rate', '0%'],
  [{ strike_rate: 'abc' }, 'strike_rate', '0%'],
  [{}, 'avg_dwell_seconds', '—'],
  [{ customer_name: '', institution_name: 'Ridge School' }, 'primary', 'Ridge School'],
  [{ hour: 0 }, 'primary', '0'],
  [{}, 'primary', ''],
  [{ escrow_status: 'release_queued' }, 'board_status', 'Queued to pay'],
  [{ escrow_status: 'awaiting_buyer_confirmation' }, 'board_status', 'awaiting buyer confirmation'],
  [{ dispute_reason: 'Wrong goods', hold_reason: 'Asked' }, 'board_reason', 'Wrong goods'],
  [{ aging_method_label: '', aging_method: 'oldest_first' }, 'aging_method', 'oldest_first'],
])('shows %j under %s as %j', (row, key, text) => {
  expect(formatP1CellValue(row, key, 'GHS')).toBe(text);
});

it('leaves out a column of costs that the answer keeps to itself, and any other id has the plain columns', () => {
  // A money key whose field no row has is left out, while sku has no money field and stays, though
  // the row lacks it too.
  expect(hasReportColumn([{ on_hand: 3 }], 'estimated_cost_value')).toBe(false);
  expect(hasReportColumn([{ on_hand: 3 }], 'sku')).toBe(true);
  // Every plain object inherits "constructor", so this fails if the lookup stops asking for own
  // entries.
  expect(specFor('constructor').map(({ key }) => key)).toEqual(['primary', 'secondary', 'amount', 'meta']);
  // toBe compares identity: both ids must give one array, not two equal ones.
  expect(specFor('dead_stock')).toBe(specFor('cover_reorder'));
});

it.each([
  ['024 412 3456', true],
  ['+233 24-412', true],
  ['tema', true],
  ['020 111 2223', false],
  ['5000', false],
])('finds who owes at any outlet by "%s": %s', (typed, isFound) => {
  // The phone is stored in its international form, so the local "024 412 3456" has to match it.
  // "5000" is in the row as cents, and must not be found, as figures aren't searched.
  const debtor = { customer_name: 'Tema Foods', phone: '+233244123456', outstanding_cents: 5000 };
  expect(reportRowFinder(specFor('debtors'), typed)(debtor)).toBe(isFound);
});

it('prints what customers owe, with names as text', () => {
  expect(agingPdfHtml([], 'GHS', '')).toContain('No outstanding balances');
  // A name with markup must come out escaped, or the page would take it for tags.
  expect(agingPdfHtml([{ customer_name: '<b>Ama', outstanding_cents: 500 }], 'GHS', '')).toContain('&lt;b&gt;Ama');
});

it('finds, counts and tells the money taken on visits', () => {
  const row = (over: Partial<VisitCollectionRow>): VisitCollectionRow => ({
    id: 'one',
    visit_id: 'visit-7',
    customer_name: ' ',
    agent_name: 'Yaw Boateng',
    amount_cents: 500,
    tender: 'momo',
    cheque_status: null,
    recorded_at: '2026-05-04 09:15:30',
    store_id: 'shop',
    store_name: 'Osu',
    business_date: '2026-05-04',
    ...over,
  });
  // The third row has a blank visit_id, so the filter for visits must drop it.
  const rows = [
    row({}),
    row({ id: 'two', tender: 'cheque', cheque_status: 'pending' }),
    row({ id: 'three', visit_id: ' ' }),
  ];
  const onVisits = filterVisitCollectionPatternRows(rows);
  expect(onVisits.map(({ id }) => id)).toEqual(['one', 'two']);
  expect(visitCollectionsKpiCounts(onVisits)).toEqual({ all: 2, cash: 0, cheque: 1, momo: 1, pending: 1 });
  const cheque = (cheque_status: 'cleared' | 'bounced') => row({ tender: 'cheque', cheque_status, amount_cents: 70 });
  const [cents] = onVisits.map(({ amount_cents }) => amount_cents);
  // Of the four rows the first one's 500 and the cleared 70 count, which makes 570. The pending
  // and the bounced cheque add nothing.
  expect(visitCollectionsSumCents([...onVisits, cheque('bounced'), cheque('cleared')])).toBe(Number(cents) + 70);
  expect(filterVisitCollectionsBySearch(onVisits, ' MOMO ').map(({ id }) => id)).toEqual(['one']);
  expect(onVisits.map(visitCollectionsRowSubtitle)).toEqual([
    '09:15 · Yaw Boateng · MoMo',
    '09:15 · Yaw Boateng · Cheque · pending',
  ]);
  expect(visitCollectionsClockLabel('')).toBe('—');
  // Text that is no time is shown as it came.
  expect(visitCollectionsClockLabel('soon')).toBe('soon');
});

it('knows where a visit was and how long it took', () => {
  // An empty latitude rules out the start as a whole, so the end is taken, where a longitude of 0
  // is a real value.
  expect(visitMapCoords({ start_latitude: '', start_longitude: 1, end_latitude: '5.5', end_longitude: 0 })).toEqual({
    lat: 5.5,
    lng: 0,
  });
  const started_at = '2026-05-04T09:00:00.000Z';
  expect(visitDwellSeconds({ started_at, ended_at: null })).toBeNull();
  // An end before the start gives null, not a negative stay.
  expect(visitDwellSeconds({ started_at, ended_at: '2026-05-04T08:00:00.000Z' })).toBeNull();
  expect([29, 3600, 3660, -5, Number.NaN].map(formatDwellSeconds)).toEqual(['0m', '1h', '1h 1m', '0m', '—']);
});
