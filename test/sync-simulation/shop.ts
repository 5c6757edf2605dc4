import { randomBytes } from 'node:crypto';
import { postCredit } from '../../server/books/money/credit';
import { recordSale } from '../../server/books/money/sales';
import { moveStock } from '../../server/books/stock/stock';
import { openCalls } from '../../server/calls';
import { Store, type Writer } from '../../server/data/store';
import { seedTiny, TINY } from '../../server/fixtures/tiny';
import { Faults } from '../../server/http/faults';
import type { Site } from '../../server/http/http-handler';
import { Router } from '../../server/http/router';
import type { Refusals } from '../../server/sync/refusals';
import type { Random } from './random';
import type { Timeline } from './timeline';

export interface Shop {
  store: Store;
  site: Site;
  refusals: Refusals;
  shelfIds: readonly string[];
}

export const { storeId, products } = TINY;

/** A warehouse that the outlet shares with another one, whose people no device here belongs to. */
export const WAREHOUSE_ID = '30000000-0000-4000-8000-0000000000aa';
export const OTHER_OUTLET_ID = '20000000-0000-4000-8000-0000000000bb';
/** Nobody ever finds it empty. */
const IN_WAREHOUSE = 1_000_000;

const OF_OUTLET = { store_id: storeId, is_active: true };

/** The merchant's server: the calls of the real one, without a port, in the time of the run. */
export function openShop(timeline: Timeline, random: Random): Shop {
  const now = () => new Date(timeline.now);
  const store = new Store({ now });
  seedTiny(store);
  const shelves = ['Drinks', 'Baking', 'Household'].map((name) => ({ id: random.uuid(), name }));
  const customers = [
    { id: TINY.walkInId },
    { id: TINY.customerId },
    { id: random.uuid(), name: 'Adjoa', phone: '+233240000100' },
    { id: random.uuid(), name: 'Kwabena', phone: '+233240000101' },
  ];
  store.change({}, (write) => {
    // Everybody may do everything here; refusals are for other tests.
    for (const { memberId } of [TINY.cashier, TINY.rep]) write.put('store_members', { id: memberId, role: 'manager' });
    for (const shelf of shelves) write.put('product_categories', { ...shelf, ...OF_OUTLET });
    for (const customer of customers) {
      const usual = { party_type: 'person', town: 'Accra', credit_balance_cents: 0 };
      write.put('customers', { ...usual, ...customer, ...OF_OUTLET });
    }
    const merchant_id = TINY.merchantId;
    write.put('stores', { id: OTHER_OUTLET_ID, merchant_id, name: 'Other Shop', is_active: true });
    const place = { id: WAREHOUSE_ID, merchant_id, name: 'Depot', location_type: 'warehouse', is_active: true };
    write.put('inventory_locations', place);
    for (const { id } of products) moveElsewhere(write, store, random.uuid(), id, IN_WAREHOUSE);
    // Every till knows of these debts from the start, so that two of them may collect the same one.
    for (const cents of [4500, 9000]) sellOnAccount(write, store, cents, random);
  });
  const routes = new Router();
  const { refusals } = openCalls(routes, store, { signingKey: randomBytes(32), now, deliver: () => {} });
  return { store, site: { routes, faults: new Faults() }, refusals, shelfIds: shelves.map(({ id }) => id) };
}

/** The other outlet brings goods to the warehouse, or takes some. */
export function moveElsewhere(write: Writer, store: Store, id: string, productId: string, change: number): void {
  const place = { storeId: OTHER_OUTLET_ID, locationId: WAREHOUSE_ID };
  moveStock(write, store, { id, ...place, productId, change, type: 'correction' });
}

function sellOnAccount(write: Writer, store: Store, cents: number, random: Random): void {
  const id = random.uuid();
  const of = { store_id: storeId, customer_id: TINY.customerId, created_at: store.now().toISOString() };
  const header = { id, ...of, total_cents: cents, payment_method: 'on_account', payment_status: 'completed' };
  recordSale(write, store, { header, lines: [], movements: [], idempotencyKey: null });
  postCredit(write, store, { id: random.uuid(), ...of, transaction_id: id, type: 'debit', amount_cents: cents });
}
