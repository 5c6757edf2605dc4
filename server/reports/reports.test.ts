import { randomUUID } from 'node:crypto';
import { beforeAll, expect, it } from 'vitest';
import { aggregateCcReportArtifacts } from '../../src/lib/reports/merchant/availability';
import { reportLibraryEntries, reportSearchHaystack } from '../../src/lib/reports/merchant/library';
import { buildPivotCubeView, type PivotRowView } from '../../src/lib/reports/merchant/pivot/cube';
import { formatP1CellValue } from '../../src/lib/reports/merchant/table/cells';
import { specFor } from '../../src/lib/reports/merchant/table/columns';
import { balanceAt, moveStock } from '../books/stock/stock';
import { CASHIER, OWNER } from '../demo/people';
import { type Answer, signIn } from '../test-client';
import { startTestServer, type TestServer } from '../testing';
import { REPORTS } from '.';
import { type FiledReport, reportFile } from './file';

let server: TestServer;
let ask: (id: string, more?: string) => Promise<Answer>;

beforeAll(async () => {
  server = await startTestServer({ merchant: 'demo' });
  const [outlet] = server.store.all('stores');
  const client = await signIn(server, OWNER, { storeId: outlet?.id });
  const [from, to] = [60, 0].map((days) => new Date(Date.now() - days * 86_400_000).toISOString().slice(0, 10));
  ask = (id, more = '') =>
    client.get(`/merchants/${outlet?.merchant_id}/reports/${id}/data?from=${from}&to=${to}&${more}`);
  return () => server.stop();
}, 60_000);

/** These have a screen of their own, or need a shop that sells badly. */
const OTHERS = [
  'pivot_builder',
  'command_dashboard',
  'channel_mix',
  'product_sales',
  'payment_mix',
  'stock_movements',
  'dead_stock',
];
const PEOPLE = ['team_activity', 'field_agent_run'];

it.each(Object.keys(REPORTS).filter((id) => ![...OTHERS, ...PEOPLE].includes(id)))(
  '%s says something in every column of its table',
  async (id) => {
    const { rows, currency } = await ask(id);
    expect(rows.length).toBeGreaterThan(0);
    const columns = specFor(id).map(({ key }) => key);
    // Money that nobody holds back has no reason, and few who owe have credit at another outlet.
    const said = (key: string) =>
      ['board_reason', 'credit_elsewhere'].includes(key) ||
      rows.some((row: Answer) => !['', '—', 'n/a', 'Missing'].includes(formatP1CellValue(row, key, currency)));
    expect(columns.filter((key) => !said(key))).toEqual([]);
  },
);

it('names what a debtor has paid too much at another outlet', async () => {
  const { store } = server;
  const { rows, currency } = await ask('debtors');
  const debtor = store.get('customers', rows[0].customer_id) ?? {};
  const other = store.all('stores').find(({ id }) => id !== debtor.store_id);
  const account = { id: randomUUID(), store_id: other?.id, name: debtor.name, credit_balance_cents: -50_000 };
  store.change({}, (write) => {
    write.put('customers', { id: debtor.id, profile_id: 'one-person' });
    write.put('customers', { ...account, profile_id: 'one-person' });
  });
  const said = (await ask('debtors')).rows.map((row: Answer) => formatP1CellValue(row, 'credit_elsewhere', currency));
  expect(said.filter(Boolean)).toEqual([`₵500.00 at ${other?.name}`]);
});

it('calls neither a mended miscount missing stock, nor what went to another outlet', async () => {
  const { store } = server;
  const [storeId = ''] = store.all('stores').map(({ id }) => String(id));
  const sellable = store.all('products').filter(({ name }) => String(name).startsWith('Aburi spring water'));
  const [miscounted, moved, stolen] = sellable.map(({ id }) => String(id));
  store.change({}, (write) => {
    const move = (productId = '', type: string, reason: string, change: number) =>
      moveStock(write, store, { id: randomUUID(), storeId, productId, type, reason, change });
    move(miscounted, 'correction', 'physical_count', -5);
    move(miscounted, 'received', 'physical_count', 5);
    move(moved, 'adjustment', 'transfer_out', -3);
    move(stolen, 'loss', 'theft', -2);
  });
  const { rows } = await ask('shrinkage');
  const missing = rows.flatMap(({ product }: Answer) => (product.startsWith('Aburi spring water') ? product : []));
  expect(missing).toEqual([store.get('products', stolen ?? '')?.name]);
});

it('calls nothing missing that another outlet had found in their warehouse before it was entered', async () => {
  const { store } = server;
  const [main, other] = store.all('stores').map(({ id }) => id);
  const [atMain, atOther] = [
    await signIn(server, OWNER, { storeId: main }),
    await signIn(server, OWNER, { storeId: other }),
  ];
  const product = store.all('products').find(({ name }) => name === 'Kola Star 300 ml') ?? {};
  const place = store.all('inventory_locations').find(({ name }) => name === 'Tema Warehouse') ?? {};
  const held = () => balanceAt(store, String(main), String(product.id), String(place.id));
  const before = held();
  const counted = { product_id: product.id, location_id: place.id, quantity_change: 24 };
  await atOther.post('/inventory/adjust', { ...counted, adjustment_type: 'recount', count_base_quantity: before });
  const delivery = await atMain.post('/warehouse/consignments', {
    ...{ supplier_id: store.all('suppliers')[0]?.id, reference_number: 'WB-1', destination_location_id: place.id },
    expected_delivery_date: new Date(Date.now() - 2 * 86_400_000).toISOString().slice(0, 10),
    items: [{ product_id: product.id, uom_id: product.base_uom_id, quantity_ordered: 24 }],
  });
  await atMain.post(`/warehouse/consignments/${delivery.id}/receive`, { in_stock: [product.id] });
  expect(held()).toBe(before + 24);
  expect((await ask('shrinkage')).rows.map((row: Answer) => row.product)).not.toContain(product.name);
});

it('shows a transfer at the outlet that gets the goods, too, and adds up none that was cancelled', async () => {
  const { store } = server;
  const [sent] = store.all('stock_transfers').filter((row) => row.destination_store_id !== row.store_id);
  const query = `store_ids=${sent?.destination_store_id}`;
  const { rows, totals } = await ask('transfers', query);
  const shown = rows.find((row: Answer) => row.name === sent?.reference_number);
  expect(shown.amount_cents).toBeGreaterThan(0);
  store.change({}, (write) => write.put('stock_transfers', { id: String(sent?.id), status: 'cancelled' }));
  const after = await ask('transfers', query);
  expect(totals.amount_cents - after.totals.amount_cents).toBe(shown.amount_cents);
});

it('splits the organisation’s figures, each sale once, and the stock where it can be split', async () => {
  const pivot = async (query: string): Promise<PivotRowView[]> => {
    const answer = await ask('pivot_builder', query);
    const { row_dims: rowDims, col_dims: colDims, measures, columns, rows, group_rows: groupRows } = answer;
    return buildPivotCubeView({ rowDims, colDims, measures, columns, rows, groupRows, formatMoney: String }).rows;
  };
  const { rows: outlets } = await ask('outlet_compare');
  const sold = outlets.reduce((sum: number, row: Answer) => sum + row.net_merchandise_cents, 0);
  const lastOf = (rows: PivotRowView[]) => rows.at(-1)?.cells.map(({ numeric }) => numeric) ?? [];

  const scorecard = await pivot('');
  expect(scorecard.map(({ kind }) => kind)).toEqual(['leaf', 'leaf', 'total']);
  expect(lastOf(scorecard)[0]).toBe(sold);
  expect(lastOf(scorecard).every(Boolean)).toBe(true);
  const crosstab = lastOf(await pivot('row_dims=store&col_dims=channel&measures=net_merchandise'));
  expect(crosstab.at(-1)).toBe(sold);
  expect(crosstab.slice(0, -1).reduce<number>((sum, cents) => sum + (cents ?? 0), 0)).toBe(sold);
  const grouped = await pivot('row_dims=store,category&measures=basket,tx_count,stock_value');
  expect(
    grouped.filter(({ kind }) => kind === 'group').flatMap(({ cells }) => cells.filter(({ empty }) => empty)),
  ).toEqual([]);

  // Of a sale with goods of two categories, each outlet has one, and what came off the whole sale is gone from them.
  const plain = await pivot('row_dims=store&measures=net_merchandise,tx_count,returns_cents');
  const split = await pivot('row_dims=store,category&measures=net_merchandise,tx_count,returns_cents');
  const told = (rows: PivotRowView[]) => rows.map(({ cells }) => cells.map(({ numeric }) => numeric));
  expect(told(split.filter(({ kind }) => kind !== 'leaf')).sort()).toEqual(told(plain).sort());
  const netOf = ({ cells }: PivotRowView) => cells[0]?.numeric ?? 0;
  expect(split.filter(({ kind }) => kind === 'leaf').reduce((sum, row) => sum + netOf(row), 0)).toBe(sold);
});

it('splits by columns alone when no rows were chosen', async () => {
  const { row_dims, col_dims, rows } = await ask('pivot_builder', 'col_dims=store&measures=net_merchandise');
  expect([row_dims, col_dims, rows.length]).toEqual([[], ['store'], 2]);
});

it('keeps the newest columns of a split by time', async () => {
  const weeks = await ask('pivot_builder', 'row_dims=week&measures=net_merchandise');
  const { columns, hidden_columns } = await ask('pivot_builder', 'col_dims=week,category&measures=net_merchandise');
  expect(hidden_columns).toBeGreaterThan(0);
  expect(columns.at(-1).header).toContain(weeks.rows.at(-1).week);
});

it('writes files for people: money as money, under the names that the screens have', async () => {
  const pivot = await ask('pivot_builder', 'row_dims=store,category&col_dims=channel&measures=net_merchandise,units');
  const [heads, total = ''] = (await reportFile(pivot as FiledReport)).split('\n');
  expect(heads).toMatch(/^Outlet,Category,In-store · Net merchandise,In-store · Units sold,.*Total · Units sold$/);
  expect(total).toContain(`,${(pivot.rows[0].net_merchandise_cents / 100).toFixed(2)},`);
  const insights = await ask('command_dashboard');
  const [{ outstanding }] = insights.rows;
  expect((await reportFile(insights as FiledReport)).split('\n')[1]).toMatch(
    new RegExp(`,${(outstanding / 100).toFixed(2)}$`),
  );
  const cheques = await ask('field_visit_collections', 'search=cheque · pending');
  expect((await reportFile(cheques as FiledReport)).split('\n')[1]).toContain(',cheque,pending,');
});

it('tells how long stock lasts by the days that have been, not by those to come', async () => {
  const nextMonth = new Date(Date.now() + 30 * 86_400_000).toISOString().slice(0, 10);
  const { rows } = await ask('cover_reorder', `to=${nextMonth}`);
  expect(rows).toEqual((await ask('cover_reorder')).rows);
});

it('lists reps without a visit among the goals', async () => {
  const visited = await ask('field_target_attainment');
  const { store } = server;
  const visits = store.all('agent_visits').filter(({ deleted_at }) => !deleted_at);
  const hide = (deleted_at: string | null) =>
    store.change({}, (write) => {
      for (const { id } of visits) write.put('agent_visits', { id, deleted_at });
    });
  hide(new Date().toISOString());
  const { rows } = await ask('field_target_attainment');
  hide(null);
  expect(rows).toHaveLength(visited.rows.length);
  expect(rows.map((row: Answer) => row.productive_pct)).toEqual(rows.map(() => 0));
});

it('keeps the sales of somebody who left, and tells who sold what only to those who may ask', async () => {
  const { store } = server;
  const user = store.all('users').find(({ phone }) => phone === CASHIER.phone);
  const member = store.all('store_members').find(({ user_id }) => user_id === user?.id);
  const setMember = (columns: object) =>
    store.change({}, (write) => write.put('store_members', { id: String(member?.id), ...columns }));
  const soldBy = async () =>
    (await ask('team_activity')).rows.find((row: Answer) => row.person_id === user?.id)?.net_merchandise_cents;
  const sold = await soldBy();
  expect(sold).toBeGreaterThan(0);
  setMember({ is_active: false, status: 'revoked' });
  expect(await soldBy()).toBe(sold);
  expect((await ask('team_activity', 'agent_id=somebody-else')).person).toBeNull();

  setMember({ is_active: true, status: 'active', pack_rights: ['reports:view_sales'] });
  const reader = await signIn(server, CASHIER, { storeId: String(member?.store_id) });
  const at = `/merchants/${store.get('stores', String(member?.store_id))?.merchant_id}/reports`;
  const split = await reader.get(`${at}/pivot_builder/data?row_dims=store,seller&measures=net_merchandise`);
  expect(split.row_dims).toEqual(['store']);
  await expect(reader.get(`${at}/product_sales/data?agent_id=${user?.id}`)).rejects.toMatchObject({ status: 403 });
  await expect(reader.get(`${at}/product_sales/data`)).resolves.toBeDefined();
});

it('finds no fault with a day that goes on', async () => {
  const today = new Date().toISOString().slice(0, 10);
  const { rows } = await ask('team_activity', `from=${today}&to=${today}`);
  expect(server.store.all('agent_duty_sessions').some(({ status }) => status === 'open')).toBe(true);
  expect(rows.flatMap((row: Answer) => row.flags)).not.toContain('open_day');
});

it('names the shelf that the outlet has a product on, and none that was removed', async () => {
  const { store } = server;
  const [{ product_id, store_id }] = (await ask('stock_on_hand')).rows;
  const shelf = { id: randomUUID(), store_id, name: 'By the door' };
  const naming = async () => {
    const asked = [ask('stock_on_hand'), ask('category_sales'), ask('pivot_builder', 'row_dims=category')];
    return (await Promise.all(asked)).map(({ rows }) => rows.some((row: Answer) => row.category === shelf.name));
  };
  store.change({}, (write) => {
    write.put('product_categories', shelf);
    write.put('store_products', { store_id, product_id, shelf_label_id: shelf.id });
  });
  expect(await naming()).toEqual([true, true, true]);
  store.change({}, (write) => write.put('product_categories', { id: shelf.id, deleted_at: new Date().toISOString() }));
  expect(await naming()).toEqual([false, false, false]);
});

it('leads an owner who looks for e-VAT among the reports to the inbox of an outlet that has it', async () => {
  const [outlet] = server.store.all('stores');
  const owner = await signIn(server, OWNER, { storeId: outlet?.id });
  const catalog = await owner.get(`/merchants/${outlet?.merchant_id}/reports/catalog`);
  const entries = reportLibraryEntries(aggregateCcReportArtifacts({ ...catalog, source: 'network' }), 2);
  const found = entries.filter((entry) => reportSearchHaystack(entry).includes('evat'));
  expect(found).toMatchObject([{ title: 'Fiscal inbox', operation: 'fiscal_inbox', includedCount: 1 }]);
});
