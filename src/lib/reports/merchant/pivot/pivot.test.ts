/*
 * Checks the pivot from its raw rows to what a reader sees, and the rules for moving its fields
 * about. The first tests share one small cube of two outlets, two categories and two channels, and
 * compare the displayed text of whole rows, so that subtotals, order and money format are checked
 * together. Tests that need other input spread the cube into a new object and leave the shared one
 * as it is. The last test works on field lists alone.
 */
import { expect, test } from 'vitest';
import { assignPivotDim, dropPivotField, parsePivotDragPayload, togglePivotMeasure } from './arrangement';
import { buildPivotCubeView, type PivotCubeInput, type PivotCubeRow, stockCoverBand } from './cube';

const formatMoney = (cents: number) => `₵${(cents / 100).toFixed(2)}`;

/**
 * Amounts are in cents. Each row has 2 in-store sales and 4 sales overall, so its baskets are shop
 * / 2 and (shop + online) / 4, which lets the tests below tell the two divisors apart.
 */
const row = (store: string, category: string, shop: number, online: number, more: object = {}): PivotCubeRow => ({
  row_key: `${store}|${category}`,
  store,
  category,
  'in_store:net_merchandise': shop,
  'in_store:tx_count': 2,
  'in_store:basket': shop / 2,
  'online_b2c:net_merchandise': online,
  net_merchandise_cents: shop + online,
  tx_count: 4,
  basket_cents: (shop + online) / 4,
  units: 10,
  ...more,
});
/**
 * Only net merchandise has columns per channel; units and basket therefore show up as whole-row
 * totals. The total row's 9600 is the sum of the three rows: 1000 + 5200 + 3400.
 */
const CUBE: PivotCubeInput = {
  rowDims: ['store', 'category'],
  colDims: ['channel'],
  measures: ['net_merchandise', 'units', 'basket'],
  columns: ['in_store', 'online_b2c'].map((channel) => ({
    key: `${channel}:net_merchandise`,
    header: `${channel} / net_merchandise`,
  })),
  rows: [
    row('Adom, Makola', 'Drinks', 1000, 0),
    row('Osu', 'Drinks', 5000, 200),
    row('Adom, Makola', 'Soap', 3000, 400),
    { row_key: '__total__', is_total: true, net_merchandise_cents: 9600, units: 30 },
  ],
  formatMoney,
};

/**
 * Flattens each row to its header path followed by the text of its cells and then its totals, so
 * one array compares a whole line of the table.
 */
const told = (input: PivotCubeInput) =>
  buildPivotCubeView(input).rows.map(({ headers, cells, totals }) => [
    headers.map(({ text }) => text).join(' > '),
    ...[...cells, ...totals].map(({ text }) => text),
  ]);

test('splits outlets and categories by channel, with sums that agree', () => {
  const view = buildPivotCubeView(CUBE);
  expect(view.leaves.map(({ measureLabel }) => measureLabel)).toEqual(['In-store', 'Online shop', 'Grand Total']);
  expect(view.totalLeaves.map(({ measureLabel }) => measureLabel)).toEqual(['Units sold', 'Average basket']);
  // The Adom subtotal is made from its two rows: 1000 + 3000 in store, 0 + 400 online, and a
  // basket of 4400 / 8 sales = 550 cents. A zero shows as a dash, and so does a figure the row
  // lacks, such as the channel split of the total row.
  expect(told(CUBE)).toEqual([
    ['Adom, Makola', '₵40.00', '₵4.00', '₵44.00', '20', '₵5.50'],
    ['Adom, Makola > Drinks', '₵10.00', '—', '₵10.00', '10', '₵2.50'],
    ['Adom, Makola > Soap', '₵30.00', '₵4.00', '₵34.00', '10', '₵8.50'],
    ['Osu', '₵50.00', '₵2.00', '₵52.00', '10', '₵13.00'],
    ['Osu > Drinks', '₵50.00', '₵2.00', '₵52.00', '10', '₵13.00'],
    ['Total', '—', '—', '₵96.00', '30', '—'],
  ]);
  // The first row is the Adom subtotal, so the second is Drinks. Its heat of 0.2 is 1000 against
  // the 5000 of Osu.
  const [, drinks] = view.rows;
  expect(drinks?.cells[0]).toMatchObject({
    heat: 0.2,
    echo: 'Outlet Adom, Makola × Category Drinks × Channel In-store · Net merchandise · ₵10.00',
  });
});

// In store, Adom took 4000 over 4 sales, hence ₵10.00; adding the baskets 500 and 1500 would give
// ₵20.00. With only the basket column left, takings and sales per channel are not at hand, and the
// group shows a dash.
test('a group’s average basket is worked out anew, never added up', () => {
  const columns = ['net_merchandise', 'tx_count', 'basket'].map((measure) => ({
    key: `in_store:${measure}`,
    measure,
    header: 'in_store',
  }));
  const averages = { ...CUBE, rows: [...CUBE.rows], measures: ['basket'], columns };
  expect(told(averages)[0]).toEqual(['Adom, Makola', '₵10.00', '₵5.50']);
  const alone = { ...averages, rows: [...CUBE.rows], columns: columns.slice(2) };
  expect(told(alone)[0]?.[1]).toBe('—');
});

// Osu leads with 5200 against 4400. Folded Adom keeps its subtotal but loses its category rows,
// and the total stays last whatever the sort. The folded in-store column moves behind the open one
// and still shows its figures.
test('folds groups and columns, and sorts by a measure', () => {
  const folded = {
    ...CUBE,
    collapsedGroups: new Set(['Adom, Makola']),
    collapsedColumns: new Set(['in_store']),
    sort: { measure: 'net_merchandise', direction: 'desc' },
  };
  const view = buildPivotCubeView(folded);
  expect(view.groups.map(({ labels }) => labels[0])).toEqual(['Online shop', '+ In-store', 'Grand Total']);
  expect(told(folded).map(([name, , hidden]) => [name, hidden])).toEqual([
    ['Osu', '₵50.00'],
    ['Osu > Drinks', '₵50.00'],
    ['Adom, Makola', '₵40.00'],
    ['Total', '—'],
  ]);
});

test('tells how long stock lasts, only where it can be told', () => {
  // 300 units in 30 days are 10 a day, so 70 last 7 days: "ok". No stock is "low" even without a
  // rate of sale, stock that does not sell is "heavy", and unknown stock has no band.
  const bands = [{ sohQty: 70, units: 300, rangeDays: 30 }, { sohQty: 0 }, { sohQty: 5, units: 0 }, {}].map(
    stockCoverBand,
  );
  expect(bands).toEqual(['ok', 'low', 'heavy', null]);
  // Only Soap has a stock figure. Its band also appears on the Adom subtotal, where the null of
  // Drinks does not hide it.
  const rows = CUBE.rows.map((stocked) => ({ ...stocked, soh_qty: stocked.category === 'Soap' ? 500 : null }));
  const plain = { ...CUBE, rows, colDims: [], columns: [], measures: ['stock_value'] };
  expect(buildPivotCubeView(plain).rows.map(({ stockBand }) => stockBand)).toEqual([
    'heavy',
    null,
    'heavy',
    null,
    null,
    null,
  ]);
  expect(buildPivotCubeView({ ...CUBE, measures: ['stock_value'] }).stockHint).toContain('not split');
});

/**
 * Three row fields fill that axis, which the rejected drop of "channel" below relies on.
 */
const fields = { rowDims: ['store', 'category', 'product'], colDims: ['channel'], measures: ['units'] };

test('a field goes where it may, once', () => {
  const dim = (id: string, from: 'row' | 'col' = 'row') => ({ kind: 'dim' as const, id, from });
  // Index 3 lies past the last field: "category" leaves its old place and comes last, without
  // appearing twice.
  expect(dropPivotField({ ...fields, payload: dim('category'), zone: 'row', index: 3 }).rowDims).toEqual([
    'store',
    'product',
    'category',
  ]);
  expect(dropPivotField({ ...fields, payload: dim('store'), zone: 'col' })).toMatchObject({
    ok: true,
    rowDims: ['category', 'product'],
    colDims: ['channel', 'store'],
  });
  expect(dropPivotField({ ...fields, payload: dim('channel', 'col'), zone: 'row' }).rejected?.message).toBe(
    'Pivot allows at most 3 row dimensions',
  );
  expect(dropPivotField({ ...fields, payload: dim('store'), zone: 'values' }).rejected?.error).toBe('Wrong field type');
  // Assigning a field to the axis it is already on takes it off. The last measure, by contrast,
  // can't be switched off.
  expect(assignPivotDim({ ...fields, axis: 'row', id: 'store' }).rowDims).toEqual(['category', 'product']);
  expect(togglePivotMeasure({ current: ['units'], id: 'units' })).toMatchObject({ ok: false, next: ['units'] });
  expect(parsePivotDragPayload('{"kind":"dim","id":"store","from":"values"}')).toBeNull();
});
