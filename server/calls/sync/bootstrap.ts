/*
 * Gives a device the full copy of an outlet that it starts from, and tells it later whether its
 * cursor still serves or a new copy is needed. A snapshot is gathered under a cursor taken before
 * any of its data is read, so that later pulls can carry on from there. It is then cut down twice
 * where needed: to almost nothing for a member who still waits for a job, and to the lists that
 * the request names. Both routes check the membership and the calling device first.
 */
import { PARTNER_PRICING_TABLES } from '../../../src/lib/pricing/partner-tables';
import { asMember, callingDevice } from '../../auth/access';
import { passcodeFor, passcodeVersionOf } from '../../auth/passcode-sharing';
import { awaitsJob } from '../../auth/roles';
import { withServedOutlets } from '../../books/stock/serving';
import { balancesFor } from '../../books/stock/stock';
import type { MemberRow, Row, StoreRow } from '../../data/rows';
import type { Store } from '../../data/store';
import { takeTurns } from '../../data/turns';
import { conflict } from '../../http/errors';
import { asInput, pickColumns } from '../../http/input';
import type { Call, Router } from '../../http/router';
import type { Services } from '../../services';
import { recentSalesOf } from './recent-sales';

/** The outlet's tables that a snapshot carries as they are. */
const OUTLET_TABLES = [
  'store_products',
  'store_product_sell_options',
  'inventory',
  'customers',
  'credit_transactions',
  'payment_allocations',
  'payment_balance_allocations',
  'use_credit_allocations',
  'orders',
  'cash_ups',
  'partner_outlets',
  'outlet_price_books',
  'institutions',
  'departments',
  'customer_service_covers',
  'agent_duty_sessions',
  'agent_visits',
  'agent_visit_activities',
  'agent_routes',
  'agent_targets',
  'outlet_product_sales_targets',
  'van_settlements',
  'van_settlement_lines',
] as const;

/**
 * The settings that a member without a job gets to see. Any other setting is withheld from them,
 * including one that is added later, until it is named here.
 */
const OPEN_SETTINGS = ['store_id', 'currency_code', 'timezone', 'stock_authority', 'store_protocol_version'];
/** A cursor that the feed never serves. */
const NO_POSITION = '1';

const live = (row: Row) => !row.deleted_at;

/** Devices only add these to what they have. So what was taken out goes along: one that was away for long has missed it. */
const WITH_REMOVED: readonly string[] = [
  ...PARTNER_PRICING_TABLES,
  'institutions',
  'departments',
  'products',
  'inventory_locations',
  // What they paid stays in the books.
  'customers',
];
/**
 * A deleted order is dropped from the snapshot, while a deleted customer goes along with its
 * deleted_at. Whoever reads a table from WITH_REMOVED must therefore expect removed rows in it.
 */
const isSent = (table: string) => (row: Row) => live(row) || WITH_REMOVED.includes(table);

/** The snapshot with which a device begins its copy of an outlet, and whether it needs a new one. */
export function bootstrapCalls(routes: Router, services: Services): void {
  const { store } = services;

  routes.get('/stores/:storeId/bootstrap', async (call) => {
    const { outlet, user, member } = asMember(services, call, String(call.params.storeId));
    callingDevice(services, call, outlet.id, user.id);
    // Refused before the snapshot is gathered, which is the costly part of this call.
    refuseOldApplication(services, call, outlet.id);
    const snapshot = await snapshotOf(services, outlet);
    return {
      ...withNamedLists(call, awaitsJob(member) ? withoutTrade(snapshot, store, member) : snapshot),
      outbox_author_token: services.tokens.outboxAuthor(outlet.id, user.id),
    };
  });

  routes.get('/stores/:storeId/bootstrap/status', (call) => {
    const { outlet, user, member } = asMember(services, call, String(call.params.storeId));
    callingDevice(services, call, outlet.id, user.id);
    const cursor = call.query.get('cursor');
    const { position, lost } = store.readCursor(cursor ?? '0');
    // A cursor counts as known if the store can place it. The fixed one from withoutTrade is
    // accepted just as long as its holder waits for a job. Once they have one, that exception
    // ends. A call without a cursor still reads position '0' to learn what was lost, but the first
    // test keeps it from passing as known.
    const known = (cursor && position !== undefined) || (awaitsJob(member) && cursor === NO_POSITION);
    return {
      incremental_ok: Boolean(known),
      snapshot_required: !known,
      reason: known ? null : cursor ? 'cursor_expired' : 'no_cursor',
      lost,
    };
  });
}

/** An application that doesn't know the outlet's protocol would misread its snapshot. */
function refuseOldApplication({ store }: Services, { request }: Call, storeId: string): void {
  const known = request.headers['x-max-store-protocol-version'];
  // An outlet without this setting needs 0. If it needs 3, an application that states 2 is refused
  // and one that states 3 passes. A request without the header passes too, but a header that isn't
  // a number is refused, because NaN fails the comparison.
  const needed = Number(store.get('store_settings', storeId)?.store_protocol_version ?? 0);
  if (known === undefined || Number(known) >= needed) return;
  throw conflict('This outlet needs a newer version of the application.', {
    reason: 'store_protocol_update_required',
    message: 'This outlet needs a newer version of the application. Update it, then try again.',
  });
}

/** A till that loads its accounts anew has no use for every sale. */
function withNamedLists({ query }: Call, snapshot: Row): Row {
  // With lists=products,customers those two arrays stay and the other arrays are left out. Values
  // that aren't arrays, such as settings, counts and the cursors, stay in any case. Without the
  // parameter nothing is dropped.
  const lists = query.get('lists')?.split(',');
  const isWanted = ([name, value]: [string, unknown]) => !lists || !Array.isArray(value) || lists.includes(name);
  return Object.fromEntries(Object.entries(snapshot).filter(isWanted));
}

/**
 * Used by the full snapshot and the reduced one, so a member has the same shape in both.
 */
const memberRecord = (store: Store, member: MemberRow): Row => ({
  ...member,
  user: store.get('users', member.user_id),
  passcode: passcodeFor(store, member),
  passcode_version: passcodeVersionOf(store, member),
});

/** Enough for somebody who waits for a job to open the outlet. Once they have one, their first pull ends in a snapshot. */
function withoutTrade(snapshot: Row, store: Store, member: MemberRow): Row {
  // Lists are emptied rather than left out, so a reader finds the same arrays as in a full
  // snapshot. A list added to snapshotOf is emptied here by itself, while a new key that isn't a
  // list doesn't appear until it is named below.
  const lists = Object.keys(snapshot).filter((key) => Array.isArray(snapshot[key]));
  // The order matters: members is a list and was just emptied, so the caller's own record has to
  // come after the spread.
  return {
    ...Object.fromEntries(lists.map((key) => [key, []])),
    ...pickColumns(snapshot, ['store', 'generatedAt']),
    settings: pickColumns(asInput(snapshot.settings), OPEN_SETTINGS),
    members: [memberRecord(store, member)],
    counts: { products: 0, customers: 0, transactions: 0 },
    version: NO_POSITION,
    etag: NO_POSITION,
    oplog_watermark: NO_POSITION,
  };
}

async function snapshotOf({ store, now, limits }: Services, outlet: StoreRow): Promise<Row> {
  // Whatever changes while the sales are gathered comes with the device's first pull.
  const cursor = store.cursorAt();
  const recent = await recentSalesOf(store, outlet, limits.salesInSnapshot, takeTurns());
  // Read one after another from the same gathered sales, so that the lines match the transactions,
  // sales and orders that recent has chosen.
  const lines = {
    transaction_items: await recent.linesOf('transaction_items', 'transaction_id'),
    sale_items: await recent.linesOf('sale_items', 'sale_id'),
    order_items: await recent.linesOf('order_items', 'order_id'),
  };
  // Nothing waits from here to the end, so these tables are read in one go, later than the cursor.
  // A change made in between can therefore be in the snapshot and come again with the first pull.
  const ofOutlet = (table: string) => store.ofOutlet(table, outlet.id).filter(isSent(table));
  const ofMerchant = (table: string) =>
    store
      .all(table)
      .filter((row) => row.merchant_id === outlet.merchant_id)
      .filter(isSent(table));
  const outlets = store.all('stores').filter(({ merchant_id }) => merchant_id === outlet.merchant_id);
  const products = ofMerchant('products');
  // Built from live products, although the products list also carries removed ones. A removed
  // product thus travels as a row, but its units, price tiers and images don't, and
  // counts.products leaves it out.
  const productIds = new Set(products.filter(live).map((row) => row.id));
  const ofProducts = (table: string) =>
    store
      .all(table)
      .filter((row) => productIds.has(row.product_id))
      .filter(isSent(table));
  const customers = ofOutlet('customers');
  // Stops are chosen by their route. Deleted routes aren't sent, so they are missing from this
  // set, and their stops stay behind with them.
  const routes = new Set(ofOutlet('agent_routes').map((row) => row.id));

  // Categories come from all outlets of the merchant, while most tables in OUTLET_TABLES concern
  // this outlet alone. The three names version, etag and oplog_watermark carry the same cursor and
  // must stay equal.
  return {
    store: outlet,
    merchant: store.get('merchants', outlet.merchant_id),
    settings: store.get('store_settings', outlet.id) ?? null,
    members: store.ofOutlet('store_members', outlet.id).map((member) => memberRecord(store, member)),
    devices: ofOutlet('store_devices'),
    categories: outlets.flatMap(({ id }) => store.ofOutlet('product_categories', id)).filter(live),
    products,
    global_units: store.all('global_units'),
    product_uom_stacks: ofProducts('product_uom_stacks'),
    product_price_tiers: ofProducts('product_price_tiers'),
    product_images: ofProducts('product_images'),
    media: [],
    price_books: ofMerchant('price_books'),
    price_book_sell_options: ofProducts('price_book_sell_options'),
    partners: ofMerchant('partners'),
    partner_members: ofMerchant('partner_members'),
    inventory_locations: ofMerchant('inventory_locations').map((place) => withServedOutlets(store, place)),
    location_assignments: ofMerchant('location_assignments'),
    customer_profiles: [...ofMerchant('customer_profiles'), ...ofMerchant('customer_profile_contacts')],
    agent_route_stops: store.all('agent_route_stops').filter((row) => routes.has(row.route_id) && live(row)),
    inventory_balances: balancesFor(store, outlet).filter(live),
    ...Object.fromEntries(OUTLET_TABLES.map((table) => [table, ofOutlet(table)])),
    transactions: recent.transactions,
    sales: recent.sales,
    ...lines,
    inventory_adjustments: recent.movements,
    sales_since: recent.since,
    syncMetadata: [],
    syncQueue: [],
    counts: {
      products: productIds.size,
      customers: customers.filter(live).length,
      transactions: recent.transactions.length,
    },
    generatedAt: now().toISOString(),
    version: cursor,
    etag: cursor,
    oplog_watermark: cursor,
  };
}
