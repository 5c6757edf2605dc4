/*
 * Makes up an outlet's bootstrap answer of any size, the same for the same sizes, so that
 * benchmarks can be compared from run to run. Ids are worked out from a kind and an index, which
 * lets other benchmarks name a product, customer or sale without looking it up. The rows refer to
 * each other by the same arithmetic: stacks, prices and stock to products, sales to customers and
 * goods. A transaction and a sale of the same index share their id, sums and lines.
 */
import type { BootstrapAnswer } from '@/services/sync/store/bootstrap-payload';

export const OUTLET_ID = '5f0c2f1e-0000-4000-8000-000000000001';
/**
 * A fixed time instead of the present one, so that the answer doesn't change between runs.
 */
const AT = '2026-03-05T10:00:00.000Z';

/**
 * snapshotId('00000001', 7) gives 00000001-0000-4000-8000-000000000007. The first part keeps the
 * kinds apart: 00000001 for products, 00000004 for customers, 00000005 for sales. Other benchmarks
 * repeat these prefixes, so changing one here means changing it there.
 */
export const snapshotId = (kind: string, index: number) => `${kind}-0000-4000-8000-${String(index).padStart(12, '0')}`;
const many = <T>(count: number, make: (index: number) => T): T[] =>
  Array.from({ length: count }, (_, index) => make(index));

/** An outlet as the server would answer it, of any size. */
export function snapshotOf(size: { products: number; customers: number; sales: number }): BootstrapAnswer {
  const times = { created_at: AT, updated_at: AT };
  // Spread into the rows that belong to the outlet. Rows without a store_id of their own, such as
  // stacks and sale lines, take just the times.
  const own = { store_id: OUTLET_ID, ...times };
  // Sale 3 sells the products 21 and 22; the remainder brings high indexes back to the start of
  // the catalogue. It needs at least one product, as a remainder by zero is NaN and would end up
  // in the id.
  const line = (index: number, part: number) => {
    const product = (index * 7 + part) % size.products;
    return {
      product_id: snapshotId('00000001', product),
      product_name: `Product ${product}`,
      quantity: 2,
      unit_price_cents: 1250,
      subtotal_cents: 2500,
      tax_cents: 0,
      ...times,
    };
  };
  // The part that transactions and sales have in common. The sums fit the two lines added to each
  // below: 2 × 2500 = 5000. Every third sale has a customer: with 2000 customers, sale 2001 goes
  // to customer 1. With any sales there must be at least one customer, too.
  const sale = (index: number) => ({
    id: snapshotId('00000005', index),
    ...own,
    cashier_id: 'user-1',
    customer_id: index % 3 === 0 ? snapshotId('00000004', index % size.customers) : null,
    subtotal_cents: 5000,
    tax_cents: 0,
    total_cents: 5000,
    payment_method: 'cash',
    version: 1,
  });
  return {
    version: `v-${size.products}`,
    generatedAt: AT,
    oplog_watermark: '1200',
    counts: { products: size.products, customers: size.customers, transactions: size.sales },
    store: { id: OUTLET_ID, name: 'Market Street', currency_code: 'GHS', is_active: true, tax_rate: 0, ...times },
    settings: { store_id: OUTLET_ID, stock_authority: 'legacy' },
    members: [],
    categories: many(20, (index) => ({ id: snapshotId('00000002', index), name: `Shelf ${index}`, ...own })),
    products: many(size.products, (index) => ({
      id: snapshotId('00000001', index),
      name: `Product ${index}`,
      sku: `SKU-${index}`,
      barcode: String(6_000_000_000_000 + index),
      price_cents: 1250,
      cost_cents: 900,
      is_active: true,
      shelf_label_id: snapshotId('00000002', index % 20),
      metadata: { brand: 'Own' },
      version: 3,
      ...own,
    })),
    product_uom_stacks: many(size.products * 2, (index) => ({
      id: snapshotId('00000006', index),
      product_id: snapshotId('00000001', index >> 1),
      uom_id: index % 2 === 0 ? 'piece' : 'box',
      conversion_factor: index % 2 === 0 ? 1 : 12,
      sell_price_cents: 1250,
      is_default_sell: index % 2 === 0,
      ...times,
    })),
    product_price_tiers: many(size.products, (index) => ({
      id: snapshotId('00000007', index),
      product_id: snapshotId('00000001', index),
      min_quantity: 10,
      unit_price_cents: 1100,
      ...own,
    })),
    store_products: many(size.products, (index) => ({
      product_id: snapshotId('00000001', index),
      is_active: true,
      version: 1,
      ...own,
    })),
    inventory: many(size.products, (index) => ({
      product_id: snapshotId('00000001', index),
      quantity: index % 50,
      ...own,
    })),
    customers: many(size.customers, (index) => ({
      id: snapshotId('00000004', index),
      name: `Customer ${index}`,
      phone: `024${String(index).padStart(7, '0')}`,
      total_purchases_cents: 100_000,
      credit_balance_cents: 0,
      total_visits: 12,
      ...own,
    })),
    transactions: many(size.sales, (index) => ({
      ...sale(index),
      payment_status: 'completed',
      metadata: { fulfillmentStatus: 'not_required' },
      items: many(2, (part) => ({ id: snapshotId('00000008', index * 2 + part), ...line(index, part) })),
    })),
    sales: many(size.sales, (index) => ({
      ...sale(index),
      channel: 'in_store',
      origin_platform: 'pos',
      fulfillment_status: 'not_required',
      lifecycle_status: 'completed',
      source: { platform: 'pos' },
      placed_at: AT,
      items: many(2, (part) => ({ id: snapshotId('00000008', index * 2 + part), ...line(index, part) })),
    })),
  };
}
