import { NO_CUSTOMER } from '../../src/lib/reports/sales/customers';
import { addUp, averageCents, hourLabel, sharePct } from '../../src/lib/reports/sales/totals';
import type { Row } from '../data/rows';
import { lineFacts, nameOfOutlet, personName, type ReportBuilder, type SaleFact, saleFacts } from './scope';

// Reports about sales and returns. They count what the till's own reports count.

interface Figures extends Record<string, unknown> {
  net_merchandise_cents: number;
  visit_count: number;
}

const figuresOf = ({ netCents, isReturn }: SaleFact): Figures => ({
  net_merchandise_cents: netCents,
  visit_count: isReturn ? 0 : 1,
});

const FIELDS = ['net_merchandise_cents', 'visit_count'] as const;

/** Sums over a key, the largest first. */
function summed(
  sales: readonly SaleFact[],
  keyOf: (sale: SaleFact) => string,
  named: (sale: SaleFact) => Record<string, unknown>,
): Row[] {
  const totals = new Map<unknown, Figures>();
  for (const sale of sales) addUp(totals, keyOf(sale), { ...named(sale), ...figuresOf(sale) }, FIELDS);
  return [...totals.values()].sort((a, b) => b.net_merchandise_cents - a.net_merchandise_cents) as Row[];
}

/** Each outlet beside the others: what its own day close says over the same days. */
export const outletCompare: ReportBuilder = async (scope) => {
  const sales = await saleFacts(scope);
  const rows = scope.outlets.map((outlet) => {
    const own = sales.filter((sale) => sale.outlet.id === outlet.id);
    const sum = (value: (sale: SaleFact) => number) => own.reduce((total, sale) => total + value(sale), 0);
    const net = sum(({ netCents }) => netCents);
    const tickets = own.filter(({ isReturn }) => !isReturn).length;
    return {
      store_id: outlet.id,
      store_name: nameOfOutlet(outlet),
      net_merchandise_cents: net,
      visit_count: tickets,
      average_ticket_cents: averageCents(net, tickets),
      discounts_cents: sum(({ discountCents }) => discountCents),
      returns_cents: -sum(({ isReturn, netCents }) => (isReturn ? netCents : 0)),
    };
  });
  return { rows: rows.sort((a, b) => b.net_merchandise_cents - a.net_merchandise_cents) };
};

export const channelMix: ReportBuilder = async (scope) => ({
  rows: summed(
    await saleFacts(scope),
    ({ channel }) => channel,
    ({ channel }) => ({ channel }),
  ),
});

export const salesByHour: ReportBuilder = async (scope) => {
  const paid = (await saleFacts(scope)).filter(({ isPaid }) => isPaid);
  return {
    rows: Array.from({ length: 24 }, (_, hour) => {
      const own = paid.filter((sale) => sale.hour === hour);
      const tickets = own.filter(({ isReturn }) => !isReturn).length;
      return {
        hour: hourLabel(hour),
        net_merchandise_cents: own.reduce((sum, { netCents }) => sum + netCents, 0),
        ticket_count: tickets,
      };
    }),
  };
};

export const salesByCashier: ReportBuilder = async (scope) => {
  const sales = await saleFacts(scope);
  const total = sales.reduce((sum, { netCents }) => sum + netCents, 0);
  const named = (sale: SaleFact) => ({
    person_id: sale.sellerId,
    cashier_name: personName(scope.store, sale.sellerId),
    store_name: nameOfOutlet(sale.outlet),
  });
  const rows = summed(sales, ({ sellerId, outlet }) => `${outlet.id}:${sellerId}`, named);
  return {
    rows: rows.map((row) => ({
      ...row,
      average_ticket_cents: averageCents(Number(row.net_merchandise_cents), Number(row.visit_count)),
      share_pct: Math.round(sharePct(Number(row.net_merchandise_cents), total) * 10) / 10,
    })),
  };
};

export const topCustomers: ReportBuilder = async (scope) => {
  const { store } = scope;
  const paid = (await saleFacts(scope)).filter(({ isPaid }) => isPaid);
  const named = ({ customerId, outlet }: SaleFact) => ({
    customer_id: customerId,
    customer_name: (customerId && String(store.get('customers', customerId)?.name ?? '')) || NO_CUSTOMER,
    store_name: nameOfOutlet(outlet),
  });
  return { rows: summed(paid, ({ customerId, outlet }) => `${outlet.id}:${customerId}`, named) };
};

/** Goods by what they are: a product, or its category. */
const byGoods =
  (nameOf: (product: Row | undefined, category: Row | undefined) => Record<string, unknown>): ReportBuilder =>
  async (scope) => {
    const { store } = scope;
    const totals = new Map<unknown, Record<string, unknown> & { net_qty: number; net_merchandise_cents: number }>();
    const tickets = new Map<string, Set<string>>();
    let seen = 0;
    for (const sale of (await saleFacts(scope)).filter(({ isPaid }) => isPaid)) {
      for (const line of lineFacts(store, sale)) {
        const product = store.get('products', line.productId);
        const category = product?.shelf_label_id
          ? store.get('product_categories', String(product.shelf_label_id))
          : undefined;
        const name = nameOf(product, category);
        const key = JSON.stringify(name);
        const row = { ...name, net_qty: line.quantity, net_merchandise_cents: line.netCents };
        addUp(totals, key, row, ['net_qty', 'net_merchandise_cents']);
        if (!sale.isReturn) tickets.set(key, (tickets.get(key) ?? new Set()).add(sale.id));
      }
      seen += 1;
      if (seen % 500 === 0) await scope.pause();
    }
    const rows = [...totals].map(([key, row]) => ({ ...row, ticket_count: tickets.get(String(key))?.size ?? 0 }));
    return { rows: rows.sort((a, b) => b.net_merchandise_cents - a.net_merchandise_cents) as Row[] };
  };

export const categorySales = byGoods((_, category) => ({ category: String(category?.name ?? 'Uncategorized') }));

export const productSales = byGoods((product, category) => ({
  product_id: product?.id ?? null,
  product: String(product?.name ?? 'Unknown product'),
  sku: product?.sku ?? null,
  category: String(category?.name ?? 'Uncategorized'),
}));

/** Returns, and sales with a discount, the newest first. */
export const returnsDiscounts: ReportBuilder = async (scope) => {
  const { store } = scope;
  const reduced = (await saleFacts(scope)).filter(({ isReturn, discountCents }) => isReturn || discountCents > 0);
  return {
    rows: reduced
      .map((sale) => ({
        reference: sale.id.slice(-6).toUpperCase(),
        date: sale.date,
        placed_at: sale.row.placed_at ?? sale.row.created_at,
        store_name: nameOfOutlet(sale.outlet),
        cashier_name: personName(store, sale.sellerId),
        status: sale.isReturn ? 'Return' : 'Discount',
        amount_cents: sale.isReturn ? -sale.netCents : sale.discountCents,
      }))
      .sort((a, b) => String(b.placed_at).localeCompare(String(a.placed_at))),
  };
};
