/*
 * Checks the stock history from documents to wording. Most cases project a small list of documents
 * into the rows a server would send and then map these to labels; others feed hand-written API
 * rows straight into the same mapping. The fixtures tell one story whose stock figures follow from
 * each other, so a changed quantity or time moves the expectations of several tables. Time zone
 * and present moment are fixed, which keeps the month and range cases the same on each run.
 */
import { describe, expect, it } from 'vitest';
import { historyInLooseUnits } from './loose-units';
import { type MovementSources, projectLocalMovements } from './projection';
import { stockHistoryPath } from './query';
import { mapApiHistoryRow } from './rows';
import { historyTotalsLabel } from './texts';
import type { MovementDocument, StockHistoryApiRow, StockHistoryFilters, StockHistoryQuery } from './types';

/**
 * Takes the stock after the move and derives the stock before it: line(-2, 12) went from 14 to 12.
 * The lines of one shelf have to be chained by hand. Rice on the floor runs 10, 15, 14, 12, 10.
 */
const line = (qty: number, quantityAfter: number, placeId = 'floor', productId = 'rice') => ({
  ...{ productId, qty, placeId, quantityAfter },
  quantityBefore: quantityAfter - qty,
});

/**
 * Both ends have a line: the floor goes from 7 to 3 and the van from 0 to 4. The cases below
 * expect this as received, and 'away', which has a leaving line and no goal, as in transit.
 */
const LOAD: MovementDocument = {
  ...{ id: 'load', type: 'transfer', at: '2024-06-03T10:00:00Z', fromPlaceId: 'floor', toPlaceId: 'van' },
  lines: [line(-4, 3, 'floor', 'oil'), line(4, 4, 'van', 'oil')],
};

// biome-ignore format: a table
const DOCUMENTS: MovementDocument[] = [
  { id: 'in', type: 'receive', at: '2024-05-03T10:00:00Z', placeId: 'floor', lines: [line(5, 15), line(7, 7, 'floor', 'oil')] },
  { id: 'sold', type: 'sale', at: '2024-05-10T10:00:00Z', placeId: 'floor', actorUserId: 'kofi', lines: [line(-1, 14), line(-2, 12)] },
  // In Lagos it is June already.
  { id: 'count', type: 'count', at: '2024-05-31T23:30:00Z', placeId: 'floor', lines: [line(-2, 10)] },
  LOAD,
  { id: 'away', type: 'transfer', at: '2024-06-03T10:00:00Z', fromPlaceId: 'floor', lines: [line(-1, 2, 'floor', 'oil')] },
];

/**
 * The defaults let a case name only what it tests: all dates, and an owner who sees the whole
 * list. The role is written with a capital and a trailing space, so these cases also need roles to
 * be matched loosely.
 */
function project(
  filters: Partial<StockHistoryFilters>,
  viewer: Partial<MovementSources['viewer']> = {},
  documents = DOCUMENTS,
) {
  const history = projectLocalMovements({
    documents,
    places: [
      { id: 'floor', name: 'Floor', locationType: 'floor' },
      { id: 'van', name: 'Van', locationType: 'agent_bag' },
    ],
    productNames: new Map([['rice', 'Rice']]),
    filters: { dateScope: 'all', ...filters },
    viewer: { role: 'Owner ', userId: 'ama', vanLocationIds: [], ...viewer },
    timezone: 'Africa/Lagos',
    now: new Date('2024-06-15T12:00:00Z'),
  });
  return { ...history, rows: history.rows.map(mapApiHistoryRow) };
}

it('tells a stock unit that is broken down in its pieces, by their name', () => {
  // 10.2083 is 245 / 24 cut to four decimals. Times 24 it gives 244.9992, so the case holds only
  // if the pieces are rounded to 245.
  const line = { product_id: 'malt', product_name: 'Malt', quantity: 10.2083 };
  const row = { type: 'opening' as const, product_count: 1, lines: [line], quantity: 10.2083 };
  const totals = { rows: 1, quantity: 10.2083, quantity_kind: 'units' as const };
  const page = { rows: [row], totals, balances: null, next_cursor: null };
  const [told] = historyInLooseUnits(page, () => ({ part: 1 / 24, name: 'Bottle' })).rows.map(mapApiHistoryRow);
  expect(told).toMatchObject({ quantity: 245, qtyLabel: '245 Bottles', lines: [{ qtyLabel: '245 Bottles' }] });
});

/**
 * A row's id is a key in which the document's own id follows the first colon, so that part alone
 * is compared.
 */
const idsOf = (...args: Parameters<typeof project>) => project(...args).rows.map(({ id }) => id.split(':')[1]);

// The order of the expected ids counts too, newest first. 'count' happens at 23:30 UTC, which is
// 00:30 on 1 June in Lagos: it belongs to the month of June and falls out of a range that ends on
// 31 May. A custom range with one day missing holds nothing, and a transfer kind has no effect
// unless transfers are asked for.
describe('the movements of a list of documents', () => {
  it.each<[Partial<StockHistoryFilters>, string[]]>([
    [{}, ['load', 'away', 'count', 'sold', 'in']],
    [{ dateScope: 'month' }, ['load', 'away', 'count']],
    [{ dateScope: 'custom', from: '2024-05-10', to: '2024-05-31' }, ['sold']],
    [{ dateScope: 'custom', from: '2024-05-01' }, []],
    [{ type: 'transfers', transferKind: 'load_van' }, ['load']],
    [{ type: 'sold', transferKind: 'load_van' }, ['sold']],
    [{ placeId: 'van', placeSide: 'from' }, []],
    [{ placeId: 'van', placeSide: 'to' }, ['load']],
    [{ personId: 'kofi' }, ['sold']],
    [{ productId: 'oil' }, ['load', 'away', 'in']],
  ])('are filtered by %j', (filters, ids) => expect(idsOf(filters)).toEqual(ids));

  it('show a cashier their own, and a sales rep what touches their van', () => {
    // This cashier has a van as well, and still must not see its load: for a cashier the person
    // decides, for an agent the van.
    expect(idsOf({}, { role: 'cashier', userId: 'kofi', vanLocationIds: ['van'] })).toEqual(['sold']);
    expect(idsOf({}, { role: 'agent', userId: 'esi', vanLocationIds: ['van'] })).toEqual(['load']);
  });

  it('count a transfer once, and keep the sign only of a count', () => {
    const { rows, totals } = project({});
    expect(rows.map((row) => [row.title, row.placeLabel, row.qtyLabel, row.statusLabel])).toEqual([
      ['Load van', 'Floor → Van', '4', 'Received'],
      ['Stock moved', 'Floor → —', '1', 'In transit'],
      ['Physical count', 'Floor', '-2', ''],
      ['Sold', 'Floor', '3', ''],
      ['Stock received', 'Floor', '12', ''],
    ]);
    // 4 + 1 + 2 + 3 + 12 = 22: among other movements the count adds its size. When counts alone
    // are asked for, its sign stays and the total is -2.
    expect(historyTotalsLabel(totals)).toBe('5 movements · 22 units');
    expect(historyTotalsLabel(project({ type: 'counts' }).totals)).toBe('1 movement · -2 variance');
  });

  it('tell that a transfer was cancelled on its way', () => {
    // Goods that came back end where they started, so the places no longer tell the goal and it
    // shows as a dash. In the second document the goal is still known, and isCancelled has to give
    // the status.
    const back: MovementDocument = { ...LOAD, toPlaceId: 'floor', lines: [line(-4, 3), line(4, 7)] };
    const known = { ...back, toPlaceId: 'van', isCancelled: true };
    expect(project({}, {}, [back, known]).rows.map((row) => [row.placeLabel, row.statusLabel, row.qtyLabel])).toEqual([
      ['Floor → —', 'Cancelled', '4'],
      ['Floor → Van', 'Cancelled', '4'],
    ]);
  });

  it.each<[Partial<StockHistoryFilters>, number, number | undefined, string[]]>([
    [{}, 10, 10, ['On hand 10', 'On hand 12', 'On hand 15']],
    [{ dateScope: 'custom', from: '2024-05-05', to: '2024-05-31' }, 15, undefined, ['On hand 12']],
    [{ dateScope: 'custom', from: '2024-06-10', to: '2024-06-20' }, 10, 10, []],
    [{ type: 'received' }, 10, 10, ['On hand 15']],
  ])('keep a running book of one product for %j', (filters, opening, latest, after) => {
    // The book reads all the documents, whatever type is asked for: with receipts alone the row
    // says 15 but the latest stock is still 10. The range from 5 May opens at the 15 that the
    // receipt of 3 May left, and has no latest figure because it ends before the present moment.
    const { balances, rows } = project({ productId: 'rice', ...filters });
    expect([balances?.opening[0]?.quantity, balances?.latest?.[0]?.quantity]).toEqual([opening, latest]);
    expect(rows.map((row) => row.balanceLabel)).toEqual(after);
  });
});

it.each<[StockHistoryQuery, string]>([
  [{ dateScope: 'month', transferKind: 'load_van' }, ''],
  [{ dateScope: 'custom', from: '2024-05-01', personId: 'a b', cursor: 'c2' }, '?person=a+b&cursor=c2'],
  [
    { dateScope: 'all', type: 'transfers', transferKind: 'load_van', placeId: 'p9', format: 'csv', cursor: 'c2' },
    '?all_dates=1&type=transfers&transfer_kind=load_van&place_id=p9&place_side=either&format=csv',
  ],
])('asks the server for %j', (query, search) => {
  // The slash in the store id must arrive escaped, or it would add a segment to the path.
  expect(stockHistoryPath('s/1', query)).toBe(`/stores/s%2F1/stock-history${search}`);
});

/**
 * The padding and the capitals are deliberate: names have to be trimmed, and "staff" recognised in
 * any case, before they are compared or shown.
 */
const [ama, yaw, staff] = [{ name: 'Ama' }, { name: ' Yaw ' }, { name: ' STAFF' }];

it.each<[StockHistoryApiRow, string, string[]]>([
  [{ type: 'transfer', status: 'in_transit', who: { shipped_by: ama, received_by: yaw } }, 'Ama', ['Shipped by Ama']],
  [
    { type: 'transfer', who: { shipped_by: ama, received_by: yaw } },
    'Ama · Yaw',
    ['Shipped by Ama', 'Received by Yaw'],
  ],
  [{ type: 'transfer', who: { shipped_by: staff, received_by: yaw } }, 'Yaw', ['By Yaw']],
  [{ type: 'count', who: { counted_by: ama, posted_by: ama } }, 'Ama', ['Counted by Ama', 'Posted by Ama']],
  [{ type: 'settlement', who: { settled_by: staff, actor: ama } }, 'Ama', ['Settled by —']],
  [{}, '—', ['By —']],
])('names the people of %j', (row, whoLabel, fields) => {
  const mapped = mapApiHistoryRow(row);
  expect([mapped.whoLabel, mapped.detailWho.map(({ label, value }) => `${label} ${value}`)]).toEqual([
    whoLabel,
    fields,
  ]);
});

it.each([
  ['damage', 'Damaged'],
  ['theft: till was left open', 'Theft or loss: till was left open'],
  ['Moved to isolation (expiry)', 'Moved to isolation (Expired)'],
  ['Product deleted', 'Product deleted'],
  [null, ''],
])('says why stock went: %j', (reason, label) => expect(mapApiHistoryRow({ reason }).reasonLabel).toBe(label));
