/*
 * Runs the stock reports against a real test server, from the ledger up to the answers a client
 * gets. Each test starts its own server with the owner signed in, so stock written by one test
 * does not reach the next. Movements go straight into the store through moveStock, which lets a
 * test choose their time, while deliveries go through the consignment calls. The tests then read
 * history, snapshot and received reports back over the API and compare them with sums worked out
 * by hand from an opening stock of 24 cocoa.
 */
import { randomUUID } from 'node:crypto';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { addCalendarDay } from '../../../src/lib/dates/calendar-date';
import { businessDateInTimezone } from '../../../src/lib/dates/store-timezone';
import { buildStockReceivedCsv, buildStockReceivedHtml } from '../../../src/lib/reports/stock-received/files';
import { toStockReceivedLine } from '../../../src/lib/reports/stock-received/lines';
import { stockSnapshotLocationTabs, toStockSnapshotLine } from '../../../src/lib/reports/stock-snapshot';
import { moveStock, type StockMovement } from '../../books/stock/stock';
import { type Answer, signIn, type TestClient } from '../../test-client';
import { startTestServer, type TestServer, TINY } from '../../testing';

const { storeId, floorId, cashier } = TINY;
const [cocoa, sugar, soap] = TINY.products;
const OUTLET = `/stores/${storeId}`;

/**
 * Both are assigned before each test, so the helpers below that use them work only inside a
 * running test.
 */
let server: TestServer;
let owner: TestClient;
beforeEach(async () => {
  server = await startTestServer();
  owner = await signIn(server, TINY.owner, { storeId });
});
afterEach(() => server.stop());

/**
 * Writes one movement past the API, by default a sale of cocoa. The fields in `more` are spread
 * last and so replace the defaults, including product and type.
 */
const move = (change: number, at: string, more: Partial<StockMovement> = {}) =>
  server.store.change({}, (write) =>
    moveStock(write, server.store, {
      id: randomUUID(),
      storeId,
      productId: cocoa.id,
      type: 'sale',
      change,
      at,
      ...more,
    }),
  );
/**
 * Times ahead of now put a movement after the opening stock, which is stamped when the server
 * starts.
 */
const later = (seconds: number) => new Date(Date.now() + seconds * 1000).toISOString();
const giveCashier = (role: string) =>
  server.store.change({}, (write) => write.put('store_members', { id: cashier.memberId, role }));

describe('the stock history', () => {
  // Asks for all dates, because without them the answer would cover the current month alone.
  const OF_COCOA = `${OUTLET}/stock-history?all_dates=1&product_id=${cocoa.id}`;

  it('ends at the balance, also when a sale made offline arrives after a later movement', async () => {
    // The damage is stored first but stamped ten seconds after the sale. The history must go by
    // the time stamps: 24 - 2 = 22 after the sale, then 22 - 4 = 18 after the damage.
    move(-4, later(20), { type: 'damage' });
    move(-2, later(10));
    const { rows, balances } = await owner.get(OF_COCOA);
    // Rows come newest first. A sale shows its quantity without a sign, while an adjustment keeps
    // its minus.
    expect(rows.map((row: Answer) => [row.type, row.quantity, row.place_balances[0].quantity])).toEqual([
      ['adjustment', -4, 18],
      ['sale', 2, 22],
      ['opening', 24, 24],
    ]);
    expect(balances.latest).toMatchObject([{ location_id: floorId, quantity: 18 }]);
  });

  it('pages without a gap or a repeat while more is sold, and exports every page', async () => {
    // All 120 sales share one instant, so the time alone cannot tell where the first page stopped.
    const at = later(10);
    for (let sale = 0; sale < 120; sale++) move(-0.1, at);
    const first = await owner.get(OF_COCOA);
    // Sold between the two pages and newer than the cursor, so it must neither appear on the
    // second page nor push a row of the first page onto it.
    move(-1, later(20));
    const second = await owner.get(`${OF_COCOA}&cursor=${encodeURIComponent(first.next_cursor)}`);
    const ids = [...first.rows, ...second.rows].map(({ id }) => id);
    // 120 sales and the opening stock make 121 rows, over two pages of at most 100. The null
    // cursor marks the end.
    expect([ids.length, new Set(ids).size, first.totals.rows, second.next_cursor]).toEqual([121, 121, 121, null]);
    // The file holds a header, the 121 rows and the sale made between the pages, which is 123
    // lines.
    expect((await owner.get(`${OF_COCOA}&format=csv`)).csv.split('\n')).toHaveLength(123);
  });

  it('exports a file that adds up to the stock, also of an order that was packed twice', async () => {
    // Both references carry the same order id and differ only in type, so packing and undoing must
    // be told apart by more than the id.
    const [of, undone] = [
      { type: 'sale', id: 'order' },
      { type: 'void', id: 'order' },
    ];
    // The packing nets to -5 + 2 = -3 and the undoing to 3 - 3 = 0. With the damage of 4 and the
    // plain sale of 6, the stock falls by 13.
    move(-5, later(1), { reference: of });
    move(2, later(2), { reference: of });
    move(3, later(3), { type: 'void', reference: undone });
    move(-3, later(4), { type: 'void', reference: undone });
    move(-4, later(5), { type: 'damage' });
    move(-6, later(6));
    const { csv } = await owner.get(`${OF_COCOA}&format=csv`);
    // Quoted cells are emptied before the split, since a text such as "On hand 3,455" has a comma
    // of its own that would shift the columns after it.
    const [header = [], ...rows] = (csv as string).split('\n').map((line) => line.replace(/"[^"]*"/g, '').split(','));
    const quantities = rows.map((row) => Number(row[header.indexOf('Quantity')]));
    expect(quantities.reduce((sum, quantity) => sum + quantity)).toBe(24 - 13);
  });

  it('exports the pieces of a carton that is broken down', async () => {
    // A piece is 1/144 of the base unit, so the opening 24 are 3,456 pieces.
    const piece = { id: 'piece', product_id: cocoa.id, conversion_factor: 1 / 144, is_fractional: false };
    server.store.change({}, (write) => write.put('product_uom_stacks', piece));
    // Four decimals cannot hold 1/144 exactly: 0.0069 × 144 = 0.9936, which must still read as one
    // piece. What is left, 23.9931 × 144 = 3455.0064, must read as 3,455.
    move(-0.0069, later(10));
    const { csv } = await owner.get(`${OF_COCOA}&format=csv`);
    expect(csv.split('\n')[1]).toContain(`${cocoa.name},-1,"On hand 3,455"`);
  });

  it('begins a period with what lay there before, also where nothing moved in it', async () => {
    // These days lie before the opening stock, so the balance runs 10, then 7, then 7 + 24 = 31.
    move(10, '2020-03-05T12:00:00.000Z', { type: 'received' });
    move(-3, '2020-03-07T12:00:00.000Z');
    // Gives the cocoa balance at the start of the period, then the balance after each row that has
    // one. An undefined quantity becomes an empty list, which flatMap drops.
    const ask = async (days: string) => {
      const { rows, balances } = await owner.get(`${OUTLET}/stock-history?place_id=${floorId}${days}`);
      const quantityOf = (points: Answer[]) => points.find(({ product_id }) => product_id === cocoa.id)?.quantity;
      const after = rows.flatMap((row: Answer) => quantityOf(row.place_balances) ?? []);
      return [quantityOf(balances.opening), after];
    };
    // Nothing moved on 6 March, so there are no rows, yet the 10 received the day before must
    // still be the opening balance.
    expect(await ask('&from=2020-03-06&to=2020-03-06')).toEqual([10, []]);
    expect(await ask('&from=2020-03-07&to=2020-03-08')).toEqual([10, [7]]);
    // Without dates the period is the current month, which opens at 7 and has the opening stock as
    // its one cocoa row.
    expect(await ask('')).toEqual([7, [31]]);
  });

  it('shows a cashier only their own movements, and no report', async () => {
    // The opening stock was not booked by the cashier, so this sale must be the one row the
    // cashier sees. Matching against an array also checks its length.
    move(-1, later(1), { by: cashier.id });
    const till = await signIn(server, cashier);
    expect((await till.get(OF_COCOA)).rows).toMatchObject([{ who: { actor: { name: 'Kofi Boateng' } } }]);
    for (const report of ['stock-received', 'stock-snapshot'])
      await expect(till.get(`${OUTLET}/${report}`)).rejects.toMatchObject({ status: 403 });
  });

  // An unknown type, a day that is not in the calendar and a day far ahead are each answered with
  // status 400 instead of an empty report.
  it.each(['stock-history?type=x', 'stock-history?from=2026-02-30&to=2026-03-01', 'stock-snapshot?date=9999-01-01'])(
    'refuses %s',
    (path) => expect(owner.get(`${OUTLET}/${path}`)).rejects.toMatchObject({ status: 400 }),
  );
});

it('tells the stock at the end of a day of the outlet’s own calendar', async () => {
  // Lagos is one hour ahead of UTC all year, so 22:30 UTC is still 5 March there and 23:30 UTC is
  // already 6 March. The sale of 3 therefore stays out of the snapshot and cocoa stands at 10.
  server.store.change({}, (write) => write.put('store_settings', { store_id: storeId, timezone: 'Africa/Lagos' }));
  move(10, '2020-03-05T22:30:00.000Z', { type: 'received' });
  move(-3, '2020-03-05T23:30:00.000Z');
  // Sugar is sold before any of it is on the books, which gives -2 and the status provisional.
  move(-2, '2020-03-05T12:00:00.000Z', { productId: sugar.id });
  const { rows, locations } = await owner.get(`${OUTLET}/stock-snapshot?date=2020-03-05&view=by_location`);
  expect(rows).toMatchObject([
    { quantity_base: 10, status: 'known' },
    { quantity_base: -2, status: 'provisional' },
  ]);
  // A copy of the cocoa line, marked unknown, shows that such a line counts as a product but adds
  // no quantity: three lines, 10 - 2 = 8.
  const unknown = { ...rows[0], status: 'unknown' };
  const [tab] = stockSnapshotLocationTabs(
    locations,
    [...rows, unknown].map((row) => toStockSnapshotLine(row)),
  );
  expect(tab?.summary).toBe('3 · 8 · 1 provisional · 1 unknown');
});

it('has no stock and no movement of a sample product that was cleared', async () => {
  // Reads the product count, the summed quantity and the number of history rows, so that two
  // moments can be compared in one step.
  const told = async () => {
    const { summary } = await owner.get(`${OUTLET}/stock-snapshot`);
    const { totals } = await owner.get(`${OUTLET}/stock-history?all_dates=1`);
    return [summary.products, summary.quantity_base, totals.rows];
  };
  const before = await told();
  await owner.post(`${OUTLET}/sample-data`);
  // Makes sure the sample data did change the figures. Otherwise the comparison at the end would
  // prove nothing.
  expect(await told()).not.toEqual(before);
  // The id has to be read before the sample data is deleted, as the late sale below still names
  // that product.
  const productId = String(server.store.all('products').find((row) => row.is_demo)?.id);
  await owner.delete(`${OUTLET}/sample-data`);
  // A sale of the cleared product that reaches the server afterwards must bring back neither stock
  // nor a history row.
  const soldOffline = { id: randomUUID(), storeId, productId, change: -1, type: 'sale' };
  server.store.change({}, (write) => moveStock(write, server.store, soldOffline));
  expect(await told()).toEqual(before);
});

/**
 * The UTC date a number of days from now, negative for days gone by.
 */
const dayFromNow = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString().slice(0, 10);

it('dates a delivery by the day that was entered, and none by a day to come', async () => {
  const supplier = await owner.post(`/merchants/${TINY.merchantId}/suppliers`, { name: 'Densu' });
  // One delivery is dated yesterday and one nine days ahead. The second cannot have come on a day
  // still ahead, so it counts as received today.
  for (const expected_delivery_date of [dayFromNow(-1), dayFromNow(9)]) {
    const { id } = await owner.post('/warehouse/consignments', {
      ...{ supplier_id: supplier.id, reference_number: 'WB-1', expected_delivery_date },
      destination_location_id: floorId,
      items: [{ product_id: cocoa.id, uom_id: TINY.pieceId, quantity_ordered: 3 }],
    });
    await owner.post(`/warehouse/consignments/${id}/receive`);
  }
  const days = [dayFromNow(0), dayFromNow(-1)];
  const { rows } = await owner.get(`${OUTLET}/stock-received?all_dates=1`);
  expect(rows.map((row: Answer) => row.received_on)).toEqual(days);
  const listed = await owner.get('/warehouse/consignments');
  expect(listed.map((row: Answer) => row.received_at.slice(0, 10))).toEqual(days);
  // The preset narrows the purchase report to today, which leaves out the delivery dated
  // yesterday.
  const reported = await owner.get(`/merchants/${TINY.merchantId}/reports/purchase_orders/data?preset=today`);
  expect(reported.rows).toMatchObject([{ date: days[0] }]);
  // The stock at the end of yesterday holds the first delivery's 3 and nothing of the opening
  // stock, which came today.
  const { rows: held } = await owner.get(`${OUTLET}/stock-snapshot?date=${days[1]}`);
  expect(held).toMatchObject([{ product: { id: cocoa.id }, quantity_base: 3 }]);
});

describe('a delivery that is entered after a count', () => {
  // Orders 3 cocoa and 3 soap and returns a function that receives them, so that a test can first
  // be asked about a count and then answer for the same delivery.
  const enter = async (expected_delivery_date: string) => {
    const supplier = await owner.post(`/merchants/${TINY.merchantId}/suppliers`, { name: 'Densu' });
    const { id } = await owner.post('/warehouse/consignments', {
      ...{ supplier_id: supplier.id, reference_number: 'WB-1', expected_delivery_date },
      destination_location_id: floorId,
      items: [cocoa, soap].map(({ id }) => ({ product_id: id, uom_id: TINY.pieceId, quantity_ordered: 3 })),
    });
    return (said?: object) => owner.post(`/warehouse/consignments/${id}/receive`, said);
  };
  // Books what a count found as a correction of cocoa at noon UTC. `change` is the difference
  // found, so 0 is a count that agreed with the books. Soap is not counted.
  const count = (change: number, days: number) => {
    const reference = { type: 'count', id: randomUUID() };
    move(change, `${dayFromNow(days)}T12:00:00.000Z`, { type: 'correction', reference, countId: reference.id });
  };
  // Gives the pair of cocoa and soap at the end of a day, with 0 for a product the snapshot does
  // not list.
  const heldOn = async (days: number) => {
    const { rows } = await owner.get(`${OUTLET}/stock-snapshot?date=${dayFromNow(days)}`);
    return [cocoa, soap].map(({ id }) => rows.find(({ product }: Answer) => product.id === id)?.quantity_base ?? 0);
  };

  it('is in no earlier stock a second time, as far as the count may have found its goods', async () => {
    // Today's count found 3 cocoa too many, which may be the very goods of yesterday's delivery.
    // Cocoa is therefore left out of yesterday's stock, while the uncounted soap is in it.
    count(3, 0);
    await (await enter(dayFromNow(-1)))();
    expect(await heldOn(-1)).toEqual([0, 3]);
  });

  it('is in the stock from the day on which it came where a person says so, however often that was counted', async () => {
    count(0, -4);
    count(3, -3);
    count(0, -1);
    const receive = await enter(dayFromNow(-4));
    // With may_ask the call receives nothing yet: the delivery stays ordered and the answer names
    // the counted product. Soap is missing from it because no count touched it.
    expect(await receive({ may_ask: true })).toMatchObject({ status: 'ordered', counted_since: [{ id: cocoa.id }] });
    await receive({ in_stock: [cocoa.id] });
    // Five days back there is nothing, and from the day of delivery on there are 3 of each,
    // through all three counts.
    expect(await Promise.all([-5, -4, -3, -2, -1].map(heldOn))).toEqual([[0, 0], ...Array(4).fill([3, 3])]);
    const { rows } = await owner.get(`${OUTLET}/stock-history?all_dates=1&type=counts&place_id=${floorId}`);
    // Both of the newest counts stand at 3. The surplus of 3 counted three days back is not added
    // to the 3 delivered, which would give 6.
    expect(rows.slice(0, 2).map((row: Answer) => row.place_balances[0].quantity)).toEqual([3, 3]);
  });

  // The two zones lie 14 hours ahead of UTC and 11 hours behind it. At whatever hour the test
  // runs, at least one of them has another date than UTC, so a rule that used the UTC day would
  // show.
  it.each(['Pacific/Kiritimati', 'Pacific/Pago_Pago'])('is asked about from tomorrow on in %s', async (timezone) => {
    server.store.change({}, (write) => write.put('store_settings', { store_id: storeId, timezone }));
    move(3, later(0), { type: 'correction', countId: 'counted' });
    const today = businessDateInTimezone(new Date(), timezone);
    // A delivery of the day of the count is received without a question. Dated one day earlier, it
    // is asked about.
    expect(await (await enter(today))({ may_ask: true })).toMatchObject({ status: 'received' });
    expect(await (await enter(addCalendarDay(today, -1)))({ may_ask: true })).toMatchObject({ status: 'ordered' });
  });
});

it('reports what was received, with costs only for whoever may see them', async () => {
  // The angle brackets show that the CSV keeps the name as it is and the HTML escapes it.
  const supplier = await owner.post(`/merchants/${TINY.merchantId}/suppliers`, { name: '<Densu>' });
  const deliver = (items: object[]) =>
    owner.post('/warehouse/consignments', {
      ...{ supplier_id: supplier.id, reference_number: 'WB-1', expected_delivery_date: dayFromNow(0), items },
      destination_location_id: floorId,
    });
  const pieces = (productId: string, cost: number | null) => ({
    ...{ product_id: productId, uom_id: TINY.pieceId },
    ...{ quantity_ordered: 3, cost_per_unit: cost },
  });
  // Stays ordered, so it counts in the lists of deliveries with 3 × 1 = 3 cents but not among the
  // received lines.
  await deliver([pieces(cocoa.id, 1)]);
  // Whoever may not see costs names none. What the product costs is known for sugar, and not for soap.
  server.store.change({}, (write) => write.put('products', { id: soap.id, cost_cents: null }));
  // Cocoa costs 3 × 1250 = 3750 cents and sugar takes the product's own cost for the other 4500.
  // Soap has no cost and adds nothing to the 8250.
  const brought = await deliver([pieces(cocoa.id, 1250), pieces(sugar.id, null), pieces(soap.id, null)]);
  await owner.post(`/warehouse/consignments/${brought.id}/receive`);
  const reported = await owner.get(`/merchants/${TINY.merchantId}/reports/purchase_orders/data?preset=today`);
  // The two lists name their total differently, so whichever field is present is taken.
  for (const deliveries of [await owner.get('/warehouse/consignments'), reported.rows])
    expect(deliveries.map((row: Answer) => row.total_cost ?? row.total_cost_cents).sort()).toEqual([3, 8250]);

  const { rows, truncated } = await owner.get(`${OUTLET}/stock-received?all_dates=1`);
  const report = {
    ...{
      lines: rows.map(toStockReceivedLine),
      truncated,
      money: (cents: number) => `${cents}c`,
      generatedAt: new Date(),
    },
    ...{ storeName: 'Tiny', periodLabel: 'All time', timezone: 'Africa/Accra', generatedBy: 'ama' },
  };
  // Blank lines part the sections of the file, and the quotes are removed to keep the patterns
  // below readable.
  const [, metrics, suppliers, lines] = buildStockReceivedCsv(report).replaceAll('"', '').split('\n\n');
  // Three lines of 3 pieces make 9 units, and soap is the one line without a cost. The s flag lets
  // the dot run across line ends.
  expect(metrics).toMatch(/received_at_cost,82.50\nlines,3\nreceives,1\nunits_in,9\n.*lines_without_cost,1/s);
  expect(suppliers).toContain('<Densu>,3,9,82.50');
  expect(lines).toMatch(/3,Piece,1,3,Piece,12.50,37.50,.*Ama Owusu.*\ngrand_total,,,,3 lines,,,,,,9,,,82.50,,,,$/s);
  expect(buildStockReceivedHtml(report)).not.toContain('<Densu>');
  // The same rows are used again, so the flag alone must empty the cost cells.
  const withoutCosts = { ...report, hidesCosts: true };
  expect(buildStockReceivedCsv(withoutCosts)).toContain('"received_at_cost",""');

  giveCashier('supervisor');
  const blind = await (await signIn(server, cashier)).get(`${OUTLET}/stock-received`);
  // A supervisor gets all three lines, with the costs already null in the server's answer and not
  // merely hidden on the page.
  expect(blind.rows).toMatchObject(Array(3).fill({ unit_cost_cents: null, line_cost_cents: null }));
});

it('keeps what a storekeeper’s goods cost on the day they came, and tells the storekeeper none of it', async () => {
  const supplier = await owner.post(`/merchants/${TINY.merchantId}/suppliers`, { name: 'Densu' });
  server.store.change({}, (write) => {
    // A box holds 24 pieces of sugar, so 10 pieces and 2 boxes are 10 + 48 = 58 pieces.
    const box = { id: randomUUID(), product_id: sugar.id, uom_id: TINY.boxId, conversion_factor: 24 };
    write.put('product_uom_stacks', { ...box, allow_buying: true });
  });
  giveCashier('storekeeper');
  const storekeeper = await signIn(server, cashier, { storeId });
  // The idempotency key is the same however many boxes are asked for, so a second post counts as a
  // repeat of the first.
  const delivery = (boxes: number) => ({
    ...{ supplier_id: supplier.id, reference_number: 'WB-7', expected_delivery_date: '2026-03-01' },
    ...{ destination_location_id: floorId, idempotency_key: 'seven' },
    items: [
      { product_id: sugar.id, uom_id: TINY.pieceId, quantity_ordered: 10 },
      { product_id: sugar.id, uom_id: TINY.boxId, quantity_ordered: boxes },
    ],
  });
  const made = await storekeeper.post('/warehouse/consignments', delivery(2));
  // Three ways to get the delivery back: receiving it, repeating the same post, and repeating the
  // key with 3 boxes. The last is refused, and its error body carries the delivery first made.
  // None of them may show the cost.
  const answers = [
    await storekeeper.post(`/warehouse/consignments/${made.id}/receive`),
    await storekeeper.post('/warehouse/consignments', delivery(2)),
    await storekeeper.post('/warehouse/consignments', delivery(3)).catch(({ body }) => body.answer),
  ];
  for (const { id, items } of answers) {
    expect(id).toBe(made.id);
    expect(JSON.stringify(items)).not.toContain(String(sugar.cost));
  }

  // The cost changes after the goods came. Both reports must still reckon with the old one, for 58
  // pieces in all and for 10 and 48 by line.
  await owner.put(`/products/${sugar.id}`, { cost_cents: 2100 });
  const [received] = await owner.get('/warehouse/consignments');
  expect(received.total_cost).toBe(58 * sugar.cost);
  const { rows } = await owner.get(`${OUTLET}/stock-received?all_dates=1`);
  expect(rows.map((row: Answer) => row.line_cost_cents)).toEqual([10 * sugar.cost, 48 * sugar.cost]);
});
