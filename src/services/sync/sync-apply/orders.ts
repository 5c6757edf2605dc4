/*
 * Turns the server's orders and order lines into rows of the local database. Orders without an
 * outlet are dropped, the rest get their buyer names looked up, and then amounts and flags are
 * completed before the mapped write. Lines are written in a similar way, and each order they touch
 * is noted in a batch from which the lines of its sale are rebuilt. That batch is either the
 * caller's, who must then reconcile it, or one made here and reconciled at once. No transaction is
 * opened here, so what is written together is up to the caller.
 */
import type { LocalDb } from '@/db/driver/types';
import { applyMappedRows, mapRows } from '@/db/mapped-row';
import { nowIso } from '@/lib/dates/time';
import { filledText, numberOr, readRecord, type ServerRow } from '@/lib/values/server-row';
import {
  deferSaleItemProjection,
  reconcileSaleItemProjections,
  type SaleItemProjectionBatch,
} from './sale-item-projection';

const ORDERS = mapRows('orders', {
  filledColumns: [
    'status',
    'payment_confirmed_at',
    'fulfillment_status',
    'expected_delivery_at',
    'delivered_at',
    'escrow_status',
    'payout_status',
    'escrow_hold_reason',
    'escrow_dispute_reason',
    'buyer_confirmed_at',
    'buyer_confirmed_by',
    'delivery_confirmation_status',
    'delivery_confirmation_expires_at',
    'delivery_settlement',
    'delivery_payment_status',
    'customer_email',
    'customer_address',
    'institution_id',
    'department_id',
    'payment_method',
    'notes',
    'visit_id',
    'order_date',
  ],
  defaults: {
    status: 'pending',
    escrow_status: 'not_applicable',
    payout_status: 'not_ready',
    delivery_confirmation_status: 'not_generated',
    delivery_settlement: 'unset',
    delivery_payment_status: 'not_applicable',
    tax_cents: 0,
    shipping_cents: 0,
    coupon_discount_cents: 0,
    short_supply_goods_cents: 0,
    short_supply_shipping_cents: 0,
    version: 1,
    // The date falls back to the order's creation, and from there to the time of this write.
    order_date: (order, now) => filledText(order.created_at) ?? now,
  },
});

export async function upsertOrderFromSync(db: LocalDb, order: ServerRow): Promise<boolean> {
  return (await upsertOrdersFromSync(db, [order])) > 0;
}

/** Writes the server's copies of orders and gives their number. One that names no outlet is left out. */
export async function upsertOrdersFromSync(db: LocalDb, orders: readonly ServerRow[]): Promise<number> {
  // Filtering comes first, so no names are looked up for orders that won't be written, and the
  // number returned leaves them out.
  const placed = orders.filter(outletOfOrder);
  const named = await nameBuyers(db, placed);
  await applyMappedRows(db, ORDERS, named.map(completeOrder), nowIso());
  return placed.length;
}

export function outletOfOrder(order: ServerRow): string | null {
  // The search goes on only from null or undefined: an empty store_id ends it, even where storeId
  // is filled.
  return filledText(order.store_id ?? order.storeId ?? order.tenant_id);
}

function completeOrder(order: ServerRow): ServerRow {
  // Without a subtotal the total stands in for it, and where neither is usable it is 0.
  const subtotal = toNumber(order.subtotal_cents ?? order.total_cents);
  // A total of null is the server's zero; only one that is missing is summed up here.
  const total = order.total_cents === undefined ? Number.NaN : Number(order.total_cents);
  // Number(null) is 0 and finite, so a total of null stays zero. A missing total is NaN and leads
  // to the sum: a subtotal of 1000, tax of 150 and shipping of 50 give 1200. A total that is text
  // but no number takes the same path.
  return {
    ...order,
    store_id: outletOfOrder(order),
    subtotal_cents: subtotal,
    total_cents: Number.isFinite(total) ? total : subtotal + toNumber(order.tax_cents) + toNumber(order.shipping_cents),
    revenue_recognized: isSet(order.revenue_recognized),
    buyer_confirmation_required: isSet(order.buyer_confirmation_required),
  };
}

const toNumber = (value: unknown) => numberOr(value, 0);
/**
 * Only true, 1 and '1' count as set. Anything else, the text 'true' included, is stored as 0.
 */
const isSet = (flag: unknown) => (flag === true || flag === 1 || flag === '1' ? 1 : 0);

interface BuyerNames {
  institution_name: string | null;
  department_name: string | null;
}

/** The names that the order screens show for a buying institution, from wherever the order was made. */
function buyerNamesOf(order: ServerRow): BuyerNames {
  const metadata = readRecord(order.metadata);
  const source = readRecord(metadata?.source);
  // The order's own column wins over metadata.source, and that wins over the metadata itself.
  // Within each, the spelling with underscores comes first.
  return {
    institution_name: firstName(
      order.institution_name,
      source?.org_name,
      source?.orgName,
      source?.institution_name,
      source?.institutionName,
      metadata?.institution_name,
      metadata?.institutionName,
    ),
    department_name: firstName(
      order.department_name,
      source?.department_name,
      source?.departmentName,
      metadata?.department_name,
      metadata?.departmentName,
    ),
  };
}

function firstName(...candidates: unknown[]): string | null {
  for (const candidate of candidates) {
    // A blank name counts as none: '  ' trims to '' and the search goes on, while ' Main ' is
    // returned as 'Main'.
    const name = typeof candidate === 'string' && candidate.trim();
    if (name) return name;
  }
  return null;
}

/** Completes the names from the institutions on this device and, failing that, from the till's record of the sale. */
async function nameBuyers(db: LocalDb, orders: readonly ServerRow[]): Promise<ServerRow[]> {
  // These are copies because fillNames writes into them, and the caller's rows must stay as they
  // came. The names are spread last, so a blank or untrimmed column gives way to null or the
  // trimmed name.
  const named: NamedOrder[] = orders.map((order) => ({ ...order, ...buyerNamesOf(order) }));
  await fillNames(db, 'institutions', named, 'institution_id', 'institution_name');
  await fillNames(db, 'departments', named, 'department_id', 'department_name');

  // One missing name is enough for a look at the till's transactions, which are matched by the
  // order's own id. This comes after both lookups above, so orders that these completed cost no
  // further query.
  const nameless = named.filter((order) => order.id && !(order.institution_name && order.department_name));
  const tillSales = await readTillMetadata(db, nameless);
  return named.map((order) => {
    // An order without a transaction gives undefined metadata and so two null names, which leave
    // it as it was.
    const till = buyerNamesOf({ metadata: tillSales.get(order.id) });
    return {
      ...order,
      institution_name: order.institution_name ?? till.institution_name,
      department_name: order.department_name ?? till.department_name,
    };
  });
}

type NamedOrder = { [column: string]: unknown } & BuyerNames;

async function fillNames(
  db: LocalDb,
  table: 'institutions' | 'departments',
  orders: NamedOrder[],
  idColumn: string,
  nameColumn: keyof BuyerNames,
): Promise<void> {
  // An order that already has the name keeps it, even if the local table has another one for that
  // id.
  const nameless = orders.filter((order) => !order[nameColumn] && order[idColumn]);
  if (nameless.length === 0) return;
  // The ids travel as one JSON array, so a single parameter serves however many there are. A blank
  // name is read as null and a deleted row isn't found; either way the name stays empty and the
  // till's record is tried next.
  const rows = await db.getAllAsync<{ id: string; name: string | null }>(
    `SELECT id, NULLIF(TRIM(name), '') AS name FROM ${table}
     WHERE id IN (SELECT value FROM json_each(?)) AND deleted_at IS NULL`,
    [JSON.stringify(nameless.map((order) => String(order[idColumn])))],
  );
  const names = new Map(rows.map(({ id, name }) => [id, name]));
  for (const order of nameless) order[nameColumn] = names.get(String(order[idColumn])) ?? null;
}

/** Only a nicety: a failure leaves the names empty. */
async function readTillMetadata(db: LocalDb, orders: readonly ServerRow[]): Promise<Map<unknown, string | null>> {
  if (orders.length === 0) return new Map();
  try {
    const rows = await db.getAllAsync<{ id: string; metadata: string | null }>(
      'SELECT id, metadata FROM transactions WHERE id IN (SELECT value FROM json_each(?))',
      [JSON.stringify(orders.map(({ id }) => id))],
    );
    return new Map(rows.map(({ id, metadata }) => [id, metadata]));
  } catch {
    return new Map();
  }
}

const ORDER_ITEMS = mapRows('order_items', {
  filledColumns: ['product_id', 'selected_uom_id', 'selected_uom_name', 'selected_uom_abbreviation'],
  defaults: {
    quantity: 0,
    // Without a value of their own, both quantities take the line's quantity: 3 gives 3 and 3, and
    // a missing one gives 0. The conversion factor plays no part in this.
    selected_quantity: (item) => item.quantity ?? 0,
    base_quantity: (item) => item.quantity ?? 0,
    conversion_factor: 1,
    unavailable_selected_quantity: 0,
  },
});

/**
 * The answer is false when the line has no id, or names no order and no fallback is given; nothing
 * is written then.
 */
export async function upsertOrderItemFromSync(
  db: LocalDb,
  item: ServerRow,
  fallbackOrderId?: string | null,
  projection?: SaleItemProjectionBatch,
): Promise<boolean> {
  return (await upsertOrderItemsFromSync(db, [item], fallbackOrderId, projection)) > 0;
}

/**
 * Writes the server's copies of order lines and gives their number. The sales that share the orders' ids take their
 * lines from them: at once, or when the batch is flushed.
 */
export async function upsertOrderItemsFromSync(
  db: LocalDb,
  items: readonly ServerRow[],
  fallbackOrderId?: string | null,
  projection?: SaleItemProjectionBatch,
): Promise<number> {
  const now = nowIso();
  // The line's own order comes before the fallback. Lines that end up without an id or an order
  // are dropped and not counted.
  const placed = items
    .map((item) => ({ ...item, id: item.id, order_id: filledText(item.order_id) ?? fallbackOrderId ?? null }))
    .filter((item) => item.id && item.order_id);
  await applyMappedRows(db, ORDER_ITEMS, placed, now);

  // A caller's map is filled in place, so lines from several calls can be settled together. The
  // same order may turn up here many times, once for each of its lines.
  const touched: SaleItemProjectionBatch = projection ?? new Map();
  for (const item of placed) {
    // The line's own time goes with the order id, or the time of this write where the line has
    // none as text.
    const { updated_at: updatedAt }: ServerRow = item;
    deferSaleItemProjection(touched, item.order_id, typeof updatedAt === 'string' ? updatedAt : now);
  }
  // This gets only what the batch noted, not the lines themselves, so it has to come after they
  // are written.
  if (!projection) await reconcileSaleItemProjections(db, [...touched]);
  return placed.length;
}
