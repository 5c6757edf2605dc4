/*
 * Makes up a list of pulled changes without chance or shared state, so the same count gives the
 * same list. Each sale is first laid out as pairs of table and row, which are then wrapped as
 * changes with a version and a time until there are enough. Ids are computed from a kind and a
 * number, which lets the rows of a sale refer to each other before any of them is stored.
 */
import type { PulledChange } from '@/db/marks/oplog-cursor';

export const OUTLET_ID = '5f0c2f1e-0000-4000-8000-000000000001';
const START = Date.parse('2026-03-05T08:00:00.000Z');
const PRODUCTS = 5000;

/**
 * The kind keeps rows of different tables apart: `id(9, 3)` is
 * 00000009-0000-4000-8000-000000000003.
 */
const id = (kind: number, index: number) =>
  `${String(kind).padStart(8, '0')}-0000-4000-8000-${String(index).padStart(12, '0')}`;

/**
 * What an outlet's other tills did, as the server's feed tells it: sales with their lines, stock and customers, and some
 * changes of the catalogue. Each change is of another row.
 */
export function pulledDay(count: number): PulledChange[] {
  const changes: PulledChange[] = [];
  // A sale makes ten changes, so 10,000 changes are 1000 sales, one second apart.
  for (let index = 0; changes.length < count; index += 1) {
    const at = new Date(START + index * 1000).toISOString();
    for (const [table, row] of changesOfSale(index, at)) {
      const data = { ...row, version: 1, updated_at: at };
      // A row of `inventory` has no id and is named by outlet and product. The product is taken as
      // the second value of the row, so the order of the keys there matters.
      const entity_id = 'id' in row ? String(row.id) : `${OUTLET_ID}:${Object.values(row)[1]}`;
      changes.push({ table, operation: 'create', entity_id, data, version: 1, server_timestamp: at });
    }
  }
  // The last sale may be cut: for 25 changes three sales are made, and the last five changes are
  // dropped.
  return changes.slice(0, count);
}

type TableRow = [table: string, row: Record<string, unknown>];

function changesOfSale(index: number, at: string): TableRow[] {
  const own = { store_id: OUTLET_ID, created_at: at };
  const saleId = id(1, index);
  const customerId = id(2, index);
  // Agrees with the lines below: two of 2500 cents each, which is 2 times 1250.
  const money = { subtotal_cents: 5000, tax_cents: 0, total_cents: 5000 };
  // Sale 0 takes products 0 and 1, sale 2499 takes 4998 and 4999, and sale 2500 begins again at 0.
  // Up to 25,000 changes no stock row therefore comes twice.
  const lines = [0, 1].map((part) => ({
    id: id(3 + part, index),
    ...own,
    product_id: id(9, (index * 2 + part) % PRODUCTS),
    product_name: 'Rice 5 kg',
    quantity: 2,
    selected_quantity: 2,
    base_quantity: 2,
    conversion_factor: 1,
    unit_price_cents: 1250,
    subtotal_cents: 2500,
    tax_cents: 0,
  }));
  // Shared by the rows of `transactions` and `sales`, which carry the same id and the same sums.
  const sale = { id: saleId, ...own, cashier_id: 'user-1', customer_id: customerId, ...money, payment_method: 'cash' };
  const metadata = { fulfillment_status: 'not_required', source: { channel: 'in_store', platform: 'pos' } };
  return [
    ['transactions', { ...sale, payment_status: 'completed', metadata, items: lines }],
    ...lines.map((line): TableRow => ['sale_items', { ...line, sale_id: saleId }]),
    [
      'sales',
      {
        ...sale,
        channel: 'in_store',
        origin_platform: 'pos',
        currency: 'GHS',
        amount_paid_cents: 5000,
        buyer_payment_status: 'paid',
        store_funds_status: 'received',
        fulfillment_status: 'not_required',
        lifecycle_status: 'completed',
        source: metadata.source,
        placed_at: at,
      },
    ],
    ...lines.flatMap((line, part): TableRow[] => [
      [
        'inventory_adjustments',
        {
          id: id(5 + part, index),
          ...own,
          product_id: line.product_id,
          location_id: 'floor',
          quantity_before: 40,
          quantity_change: -2,
          quantity_after: 38,
          applies_balance: false,
          adjustment_type: 'sale',
        },
      ],
      ['inventory', { store_id: OUTLET_ID, product_id: line.product_id, quantity: 38 }],
    ]),
    [
      'customers',
      {
        id: customerId,
        ...own,
        name: `Customer ${index}`,
        phone: '0241234567',
        is_active: true,
        credit_balance_cents: 0,
      },
    ],
    [
      'products',
      {
        id: id(9, index * 2),
        ...own,
        name: `Product ${index}`,
        sku: `SKU-${index}`,
        barcode: String(6_000_000_000_000 + index),
        price_cents: 1250,
        cost_cents: 900,
        is_active: true,
        metadata: { brand: 'Own' },
      },
    ],
  ];
}
