import { expect, it, vi } from 'vitest';
import { useTestDb } from '@/db/testing';
import { addCalendarDay } from '@/lib/dates/calendar-date';
import { businessDateInTimezone } from '@/lib/dates/store-timezone';
import { buildLineItemRows } from '@/lib/orders/report/product-sales';
import { ORDER_REPORT_STATUS_OPTIONS } from '@/lib/orders/report/row';
import { formatCollectionAge } from '@/lib/receivables/follow-up/collections-due';
import { salesReceivedHeaderCents } from '@/lib/sales/cover';
import { checkoutLedgerRowId } from '@/lib/sales/recording/ledger-rows';
import { authService } from '@/services/access/auth';
import { orderReportsService } from '@/services/orders/report';
import { listCustomerDebtLines } from '@/services/receivables/debt-lines';
import { listCustomerOutstandingRows } from '@/services/receivables/debtors';
import { withLinkedPaymentMoney } from '@/services/receivables/linked-money';
import { loadSalesMoney } from '@/services/receivables/sales-money';
import { loadDashboardStats } from '@/services/reports/dashboard';
import { loadDayClose } from '@/services/reports/day-close';
import { fetchMerchantReportData } from '@/services/reports/merchant/data';
import {
  getCategoryPerformance,
  getProductPerformance,
  listCategorySales,
  listSalesByHour,
  listTopCustomers,
} from '@/services/reports/sales';
import { listStockOnHand } from '@/services/reports/stock';
import { storeService } from '@/services/sync/store';
import type { Json, Row } from '../server/data/rows';
import type { Store } from '../server/data/store';
import { OWNER } from '../server/demo/people';
import { pickColumns } from '../server/http/input';
import { REPORTS } from '../server/reports';
import { startTestServer } from '../server/testing';
import { goOnline } from './offline';

useTestDb();

const DAY = 86_400_000;
const CLOSED = ['cancelled', 'voided', 'draft'];
/** Any other movement of stock has no document that explains it. */
const EXPLAINED = ['sale', 'return', 'void', 'consignment', 'transfer', 'opening'];

const sum = (rows: readonly object[], field: string): number =>
  rows.reduce((total, row) => total + Number(Reflect.get(row, field) ?? 0), 0);

/** The days as a bookkeeper works them out from the stored rows. None of the reports' code takes part. */
function reckon(store: Store, outlets: readonly string[], from: string, to: string) {
  const of = (table: string) =>
    store.all(table).filter((row) => !row.deleted_at && outlets.includes(String(row.store_id)));
  const isWithin = (at: Json | undefined) => String(at).slice(0, 10) >= from && String(at).slice(0, 10) <= to;
  const dated = (table: string) => of(table).filter(({ created_at }) => isWithin(created_at));
  const productOf = (id: Json | undefined) => store.get('products', String(id));
  /** Each product of each outlet is rounded once. */
  const worth = (goods: readonly { storeId?: Json; productId?: Json; quantity: number }[]) => {
    const sums = new Map<string, { cost: number; quantity: number }>();
    for (const { storeId, productId, quantity } of goods) {
      const key = `${storeId} ${productId}`;
      const cost = Number(productOf(productId)?.cost_cents ?? 0);
      sums.set(key, { cost, quantity: (sums.get(key)?.quantity ?? 0) + quantity });
    }
    const rounded = [...sums.values()].map(({ cost, quantity }) => Math.round(cost * Number(quantity.toFixed(4))));
    return { all: sumOf(rounded), above: sumOf(rounded.filter((cents) => cents > 0)) };
  };

  const sales = of('sales').filter(
    (sale) => isWithin(sale.placed_at) && !CLOSED.includes(String(sale.lifecycle_status)),
  );
  const totalOf = (isSo: (sale: Row) => boolean) => sum(sales.filter(isSo), 'total_cents');
  const isPaid = ({ buyer_payment_status }: Row) => buyer_payment_status !== 'unpaid';
  const goods = sales.flatMap((sale) =>
    store.having('sale_items', 'sale_id', sale.id).map((line) => {
      const { valueCents, condition } = (line.metadata ?? {}) as Row;
      const quantity = Number(line.base_quantity);
      const cents = quantity < 0 ? -Number(valueCents) : Number(line.subtotal_cents);
      const isSpoilt = quantity < 0 && condition === 'damaged';
      return { storeId: sale.store_id, productId: line.product_id, quantity, cents, isSpoilt, isPaid: isPaid(sale) };
    }),
  );

  const paidAndKept = sales.filter(
    (sale) => Number(sale.amount_paid_cents) > 0 && sale.buyer_payment_status !== 'refunded',
  );
  const paidBack = paidAndKept.flatMap(({ id }) => store.having('sale_returns', 'sale_id', id));
  const held = paidAndKept.filter(({ escrow_status }) => escrow_status && escrow_status !== 'released');

  const ledger = of('credit_transactions');
  const owing = of('customers').filter(({ credit_balance_cents }) => Number(credit_balance_cents) > 0);
  const owesForDays = ({ id, credit_balance_cents }: Row) => {
    const open = of('sales').filter(
      (sale) =>
        sale.customer_id === id &&
        !CLOSED.includes(String(sale.lifecycle_status)) &&
        ['unpaid', 'partially_paid', 'partially_refunded'].includes(String(sale.buyer_payment_status)) &&
        ledger.some((row) => row.transaction_id === sale.id && row.type === 'debit'),
    );
    const explained = sum(open, 'total_cents') - sum(open, 'amount_paid_cents');
    const others = ledger.filter(
      (row) => row.customer_id === id && !row.transaction_id && Number(row.amount_cents) > 0,
    );
    const since = [...open.map(({ placed_at }) => placed_at)];
    if (Number(credit_balance_cents) > explained) since.push(...others.map(({ created_at }) => created_at));
    return (store.now().getTime() - Date.parse(String(since.sort()[0]))) / DAY;
  };

  const floors = new Set(of('inventory_locations').flatMap(({ id, code }) => (code === 'floor' ? [id] : [])));
  const onShelves = of('inventory_balances')
    .filter((row) => floors.has(row.location_id) && Number(row.quantity_base) > 0)
    .map((row) => ({ storeId: row.store_id, productId: row.product_id, quantity: Number(row.quantity_base) }));
  const keyOf = ({ storeId, productId }: { storeId?: Json; productId?: Json }) => `${storeId} ${productId}`;
  const sold = new Set(goods.filter(({ quantity }) => quantity > 0).map(keyOf));
  const gone = dated('inventory_adjustments')
    .filter(({ reference_type }) => !EXPLAINED.includes(String(reference_type)))
    .map((row) => ({ storeId: row.store_id, productId: row.product_id, quantity: -Number(row.quantity_change) }));
  const spoilt = goods.filter(({ isSpoilt }) => isSpoilt).map((line) => ({ ...line, quantity: -line.quantity }));

  const onVisits = dated('credit_transactions').filter(
    ({ visit_id, type }) => visit_id && ['payment', 'mobile_money', 'cheque'].includes(String(type)),
  );
  /** Money for goods from the van is their price, and no collection; what it cleared of older debts is one. */
  const paysTheVan = ({ transaction_id, notes }: Row) =>
    store.get('sales', String(transaction_id))?.fulfillment_status === 'not_required' &&
    !String(notes).startsWith('Overpayment applied');
  const hasCleared = ({ type, cheque_details }: Row) =>
    type !== 'cheque' || (cheque_details as Row)?.status === 'cleared';
  const collected = onVisits.filter((row) => hasCleared(row) && !paysTheVan(row));
  const fromVans = new Set(
    sales.filter((sale) => sale.visit_id && sale.fulfillment_status === 'not_required').map(({ id }) => id),
  );
  const putOnTheVan = of('payment_allocations').filter(
    (share) =>
      share.status === 'applied' &&
      fromVans.has(share.sale_id) &&
      collected.some(({ id }) => id === share.credit_transaction_id),
  );
  const institutionOf = ({ customer_id }: Row) =>
    store.get('customers', String(customer_id))?.employer_institution_id ??
    store.get('customers', String(customer_id))?.institution_id;

  return {
    netSales: totalOf(() => true),
    salesBeforeReturns: totalOf(({ total_cents }) => Number(total_cents) > 0),
    salesOfStaff: totalOf(({ cashier_id }) => Boolean(cashier_id)),
    paidSales: totalOf(isPaid),
    salesToInstitutions: totalOf((sale) => Boolean(institutionOf(sale))),
    returnsAndDiscounts: sum(sales, 'discount_cents') - totalOf(({ total_cents }) => Number(total_cents) < 0),
    goodsSold: sum(goods, 'cents'),
    paidGoods: sum(
      goods.filter((line) => line.isPaid),
      'cents',
    ),
    unitsSold: Number(sum(goods, 'quantity').toFixed(4)),
    costOfGoods: worth(goods).all,
    owed: sum(owing, 'credit_balance_cents'),
    owedOver60Days: sum(
      owing.filter((customer) => owesForDays(customer) >= 61),
      'credit_balance_cents',
    ),
    receivedOfSales:
      sum(paidAndKept, 'amount_paid_cents') - sum(paidBack, 'total_refund_cents') - sum(held, 'escrow_cents'),
    heldOfSales: sum(held, 'escrow_cents'),
    ofOnlineOrders: sum(
      dated('orders').filter(({ escrow_status }) => escrow_status && escrow_status !== 'not_applicable'),
      'total_cents',
    ),
    takenOnVisits: 0 - sum(onVisits, 'amount_cents'),
    collectedByReps: 0 - sum(collected, 'amount_cents') - sum(putOnTheVan, 'amount_cents'),
    heldOfWallets: sum(
      dated('escrow_payments').filter(({ held_for }) => held_for),
      'amount_cents',
    ),
    stockAtCost: worth(onShelves).all,
    unsoldStockAtCost: worth(onShelves.filter((one) => !sold.has(keyOf(one)))).all,
    missingAtCost: worth([...gone, ...spoilt]).above,
    deliveriesAtCost: worth(
      dated('consignments').flatMap(({ items }) =>
        (items as Row[]).map((item) => ({ productId: item.product_id, quantity: Number(item.base_quantity_ordered) })),
      ),
    ).all,
  };
}

const sumOf = (numbers: readonly number[]) => numbers.reduce((total, number) => total + number, 0);

type Figure = keyof ReturnType<typeof reckon>;
/** A report's total of this field, or that of the rows which are so. */
type Shown = [figure: Figure, field: string, isSo?: (row: Row) => boolean];

const NET = 'net_merchandise_cents';

// biome-ignore format: a table
const SHOWN: Record<string, Shown[]> = {
  command_dashboard: [['netSales', NET], ['owed', 'outstanding', () => true]],
  outlet_compare: [['netSales', NET]],
  daily_summary: [['netSales', NET]],
  channel_mix: [['netSales', NET]],
  sales_by_cashier: [['netSales', NET]],
  pivot_builder: [['netSales', NET, ({ is_total }) => is_total === true]],
  team_activity: [['salesOfStaff', NET]],
  payment_mix: [['salesBeforeReturns', NET]],
  product_sales: [['goodsSold', NET], ['unitsSold', 'net_qty']],
  category_sales: [['paidGoods', NET]],
  sales_by_hour: [['paidSales', NET]],
  top_customers: [['paidSales', NET]],
  returns_discounts: [['returnsAndDiscounts', 'amount_cents']],
  cogs_estimated: [['costOfGoods', 'estimated_cogs_cents'], ['goodsSold', 'net_sales_cents']],
  institution_book: [['salesToInstitutions', 'net_sales_cents']],
  funds_status: [['heldOfSales', 'amount_cents', ({ status }) => !['Received', 'Not received'].includes(String(status))]],
  listed_channel_escrow: [['ofOnlineOrders', 'amount_cents']],
  agent_visits: [['collectedByReps', 'collected_cents']],
  field_visit_collections: [['takenOnVisits', 'amount_cents']],
  cover_reorder: [['unitsSold', 'net_qty']],
  debtors: [['owed', 'outstanding_cents']],
  credit_aging: [
    ['owed', 'outstanding_cents'],
    ['owedOver60Days', 'outstanding_cents', ({ bucket }) => ['61 to 90 days', 'Over 90 days'].includes(String(bucket))],
  ],
  escrow_board: [
    ['heldOfWallets', 'escrow_net_cents', ({ status, channel }) => status !== 'Paid out' && channel !== 'Online'],
  ],
  stock_on_hand: [['stockAtCost', 'estimated_cost_value_cents']],
  stock_valuation: [['stockAtCost', 'estimated_cost_value_cents']],
  dead_stock: [['unsoldStockAtCost', 'estimated_cost_value_cents']],
  shrinkage: [['missingAtCost', 'amount_cents']],
  purchase_orders: [['deliveriesAtCost', 'total_cost_cents']],
};

/** Times, shares and lists, whose sums say nothing. A return's share of each tax is rounded by itself. */
const WITHOUT_A_SUM = [
  'tax_report',
  ...['fulfilment_cycle_time', 'batch_sla', 'low_stock', 'transfers', 'field_agent_run'],
  ...['agent_no_sale_reasons', 'field_target_attainment', 'field_merchandising', 'field_merchandising_gallery'],
  'field_stock_count',
];

const periodOf = (storeId: string, startBusinessDate: string, endBusinessDate: string) => ({
  storeId,
  startBusinessDate,
  endBusinessDate,
});
const listOrders = async (storeId: string, from: string, to: string) => {
  const [startDate, endDate] = [new Date(from), new Date(Date.parse(to) + DAY - 1)];
  const statuses = ORDER_REPORT_STATUS_OPTIONS.map(({ key }) => key).filter((key) => key !== 'cancelled');
  return (await orderReportsService.getSnapshot({ storeId, startDate, endDate, statuses })).orders;
};
const receivedOnSalesList = async (storeId: string, from: string, to: string) => {
  const orders = await withLinkedPaymentMoney(await listOrders(storeId, from, to));
  return salesReceivedHeaderCents(orders, (await loadSalesMoney(storeId, orders)).ledgers);
};
const dayCloseOf = async (storeId: string, customStart: string, customEnd: string) =>
  (await loadDayClose(storeId, { preset: 'custom', customStart, customEnd })).totals;

/** The same figures as an outlet's own till has them. */
const ON_THE_TILL: [figure: Figure, read: (storeId: string, from: string, to: string) => Promise<number>][] = [
  ['netSales', async (...days) => (await dayCloseOf(...days)).netCents],
  ['salesBeforeReturns', async (...days) => sum((await dayCloseOf(...days)).tender, 'cents')],
  ['goodsSold', async (...days) => sum(buildLineItemRows(await listOrders(...days)), 'subtotalCents')],
  ['paidGoods', async (...days) => sum(await listCategorySales(periodOf(...days)), 'netCents')],
  ['paidSales', async (...days) => sum(await listTopCustomers(periodOf(...days)), 'netCents')],
  ['paidSales', async (...days) => sum(await listSalesByHour(periodOf(...days)), 'netCents')],
  ['receivedOfSales', receivedOnSalesList],
  ['owed', async (storeId) => sum(await listCustomerOutstandingRows(storeId), 'dueCents')],
  ['stockAtCost', async (storeId) => sum(await listStockOnHand(storeId), 'costValueCents')],
];

it('says in every report, here and on the tills, what the stored rows add up to', { timeout: 180_000 }, async ({
  onTestFinished,
}) => {
  for (const level of ['log', 'info', 'warn'] as const) vi.spyOn(console, level).mockImplementation(() => {});
  const server = await startTestServer({ merchant: 'demo' });
  onTestFinished(() => server.stop());
  goOnline(server.url);
  const drawn = Object.entries(REPORTS).flatMap(([id, { build }]) => (build ? [id] : []));
  expect([...Object.keys(SHOWN), ...WITHOUT_A_SUM].sort()).toEqual(drawn.sort());

  // As a storekeeper enters it, who sees no costs.
  const withoutCosts = ({ id, items }: Row) => ({
    id: String(id),
    items: (items as Row[]).map((item) => ({ ...item, cost_per_unit: null })),
  });
  server.store.change({}, (write) =>
    write.put('consignments', withoutCosts(server.store.all('consignments')[0] ?? {})),
  );

  const vanSale = server.store.all('sales').find((sale) => sale.visit_id && sale.fulfillment_status === 'not_required');
  server.store.change({}, (write) =>
    write.put('credit_transactions', {
      ...pickColumns(vanSale ?? {}, ['store_id', 'customer_id', 'visit_id']),
      id: checkoutLedgerRowId(String(vanSale?.id), 'debt-cleared'),
      transaction_id: vanSale?.id ?? null,
      type: 'payment',
      amount_cents: -5000,
      notes: 'Overpayment applied to clear debt',
      created_at: new Date().toISOString(),
    }),
  );

  const outlets = server.store.all('stores').map(({ id }) => id);
  const merchantId = String(server.store.get('stores', String(outlets[0]))?.merchant_id);
  const today = businessDateInTimezone(new Date(), 'Africa/Accra');
  const [from, to] = [addCalendarDay(today, -29), today];
  const ask = (report: string, storeIds: readonly string[]) =>
    fetchMerchantReportData(merchantId, report, { from, to, store_ids: storeIds.join() });

  const [said, reckonings]: [unknown[], unknown[]] = [[], []];
  const hold = (what: string, figure: unknown, reckoned: unknown) => {
    said.push([what, figure]);
    reckonings.push([what, reckoned]);
  };
  for (const storeId of outlets) {
    await authService.login({ phone: OWNER.phone, passcode: OWNER.passcode, storeId });
    await storeService.downloadAndBootstrapStore(storeId);
    const own = reckon(server.store, [storeId], from, to);
    const period = periodOf(storeId, from, to);
    for (const [figure, read] of ON_THE_TILL) hold(`${figure} on the till`, await read(storeId, from, to), own[figure]);
    const home = await loadDashboardStats({ storeId, preset: 'today', scope: 'shop' });
    hold('Home', home.netSales, reckon(server.store, [storeId], today, today).netSales);
    const insights = [await getCategoryPerformance(period), await getProductPerformance(period)];
    const [byCategory, byProduct] = insights.map((rows) => sum(rows, 'total_revenue_cents'));
    hold('Insights by category', byCategory, byProduct);
    const shelves = (await ask('category_sales', [storeId])).rows?.map((row) => [row.category, row[NET]]);
    const onTill = await listCategorySales(period);
    hold(
      'sales by category',
      shelves,
      onTill.map(({ category, netCents }) => [category, netCents]),
    );
    for (const { customer_id, age_label } of (await ask('debtors', [storeId])).rows ?? []) {
      const [oldest] = (await listCustomerDebtLines(storeId, String(customer_id))).lines;
      hold('age of a debt', age_label, formatCollectionAge(oldest?.createdAt ?? null, new Date()).ageLabel);
    }
  }
  for (const chosen of [...outlets.map((id) => [id]), outlets]) {
    const reckoned = reckon(server.store, chosen, from, to);
    for (const [report, figures] of Object.entries(SHOWN)) {
      const { rows = [], totals = {} } = await ask(report, chosen);
      for (const [figure, field, isSo] of figures) {
        const total = isSo ? sum((rows as Row[]).filter(isSo), field) : Reflect.get(totals as object, field);
        hold(`${figure} in ${report}`, total ?? 0, reckoned[figure]);
      }
    }
  }
  expect(said).toEqual(reckonings);
});
