import { randomBytes } from 'node:crypto';
import { postCredit } from '../../server/books/money/credit';
import { recordSale } from '../../server/books/money/sales';
import { joinTeam, openOutlet } from '../../server/books/outlets';
import { moveStock } from '../../server/books/stock/stock';
import { openCalls } from '../../server/calls';
import { Store, type Writer } from '../../server/data/store';
import { seedTiny, TINY } from '../../server/fixtures/tiny';
import { Faults } from '../../server/http/faults';
import type { Site } from '../../server/http/http-handler';
import { Router } from '../../server/http/router';
import type { Refusals } from '../../server/sync/refusals';
import type { Random } from './random';
import { ServerFile } from './server-file';
import type { Timeline } from './timeline';

export interface Shop {
  store: Store;
  site: Site;
  refusals: Refusals;
  /** What the server's disk holds now. */
  copy(): ServerFile;
  /** The server starts from a copy, without all that it took since. */
  putBack(copy: ServerFile): void;
  /** Its rows have versions then that tills know with other contents. */
  isPutBack: boolean;
  /** What customers have paid from their phones. */
  readonly paidByPhone: { customerId: string; cents: number }[];
}

export const { storeId, products } = TINY;

/** A warehouse that two outlets share. */
export const WAREHOUSE_ID = '30000000-0000-4000-8000-0000000000aa';
export const OTHER_OUTLET_ID = '20000000-0000-4000-8000-0000000000bb';
export const OUTLET_IDS = [storeId, OTHER_OUTLET_ID];
/** Where the damaged goods of the first outlet lie. */
const ISOLATION_ID = '30000000-0000-4000-8000-0000000000ab';
/** Nobody ever finds it empty. */
const IN_WAREHOUSE = 1_000_000;

/** Two of the three people sell from a van on their visits; the third one does from the floor. */
export const VANS: readonly { id: string; repId: string }[] = [
  { id: '30000000-0000-4000-8000-0000000000c2', repId: TINY.cashier.id },
  { id: '30000000-0000-4000-8000-0000000000c3', repId: TINY.rep.id },
];
const IN_VAN = 12;

/** The members of a partner buy by this price book. */
export const BOOK_ID = '30000000-0000-4000-8000-0000000000dd';
export const MEMBER_ID = TINY.customerId;

/** Of that member, in cents. Every till knows of them from the start, so that two may collect the same one. */
export const OPENING_DEBTS = [4500, 9000];

const USUAL_CUSTOMER = { party_type: 'person', town: 'Accra', credit_balance_cents: 0, is_active: true };

/** The merchant's server: the calls of the real one, without a port, in the time of the run. */
export function openShop(timeline: Timeline, random: Random): Shop {
  const now = () => new Date(timeline.now);
  const store = new Store({ now });
  seedTiny(store);
  store.change({}, (write) => {
    // Everybody may do everything here; refusals are for other tests.
    for (const { memberId } of [TINY.cashier, TINY.rep]) write.put('store_members', { id: memberId, role: 'manager' });
    for (const id of [TINY.walkInId, TINY.customerId]) write.put('customers', { id, ...USUAL_CUSTOMER });
    openOtherOutlet(write, store, random);
    for (const store_id of OUTLET_IDS) openToPublic(write, store_id, random);
    const merchant_id = TINY.merchantId;
    const place = { id: WAREHOUSE_ID, merchant_id, name: 'Depot', location_type: 'warehouse', is_active: true };
    write.put('inventory_locations', place);
    const apart = {
      id: ISOLATION_ID,
      store_id: storeId,
      code: 'isolation',
      name: 'Isolation',
      location_type: 'isolation',
    };
    write.put('inventory_locations', { ...apart, merchant_id, is_active: true });
    for (const { id } of products) moveElsewhere(write, store, random.uuid(), id, IN_WAREHOUSE);
    for (const { id, repId } of VANS) openVan(write, store, id, repId, random);
    openPriceBook(write);
    for (const cents of OPENING_DEBTS) sellOnAccount(write, store, cents, random);
  });
  const signingKey = randomBytes(32);
  const start = (from: Store) => {
    const routes = new Router();
    const { refusals } = openCalls(routes, from, { signingKey, now, deliver: () => {} });
    return { routes, refusals };
  };
  let file = new ServerFile();
  store.keepIn(file, { isNew: true });
  const { routes, refusals } = start(store);
  const shop: Shop = {
    store,
    site: { routes, faults: new Faults() },
    refusals,
    isPutBack: false,
    paidByPhone: [],
    copy: () => file.copy(),
    putBack(copy) {
      file = copy;
      shop.isPutBack = true;
      const sessions = shop.store.all('sessions');
      shop.store = new Store({ now });
      file.fill(shop.store);
      shop.store.keepIn(file, { isNew: false });
      // Whoever signed in since then would be asked to do so again.
      shop.store.change({}, (write) => sessions.map((session) => write.put('sessions', session)));
      const started = start(shop.store);
      shop.site.routes = started.routes;
      shop.refusals = started.refusals;
    },
  };
  return shop;
}

/** It sells the same products and has the same people. */
function openOtherOutlet(write: Writer, store: Store, random: Random): void {
  const { merchantId, catalogId } = TINY;
  const columns = { id: OTHER_OUTLET_ID, name: 'Other Shop', store_code: '654-321-GH' };
  const owner = store.get('users', TINY.owner.id);
  if (!owner) throw new Error('The merchant has no owner.');
  openOutlet(write, { columns, merchantId, catalogId, owner }, () => random.uuid());
  for (const { id: userId } of [TINY.cashier, TINY.rep]) {
    joinTeam(write, { storeId: OTHER_OUTLET_ID, userId, role: 'manager' }, () => random.uuid());
  }
  for (const { id: productId } of products) {
    write.put('store_products', { store_id: OTHER_OUTLET_ID, product_id: productId, is_active: true });
    const delivery = { id: random.uuid(), storeId: OTHER_OUTLET_ID, productId, change: 30, type: 'received' };
    moveStock(write, store, delivery);
  }
}

/** Shelves and customers are the outlet's own. */
function openToPublic(write: Writer, store_id: string, random: Random): void {
  for (const name of ['Drinks', 'Baking', 'Household']) {
    write.put('product_categories', { id: random.uuid(), name, store_id, is_active: true });
  }
  for (const [name, phone] of [
    ['Adjoa', '+233240000100'],
    ['Kwabena', '+233240000101'],
  ]) {
    write.put('customers', { id: random.uuid(), name, phone, store_id, ...USUAL_CUSTOMER });
  }
}

function openVan(write: Writer, store: Store, id: string, repId: string, random: Random): void {
  const van = { id, store_id: storeId, merchant_id: TINY.merchantId, code: `van-${id.slice(-2)}`, name: 'Van' };
  write.put('inventory_locations', {
    ...van,
    location_type: 'agent_bag',
    assigned_user_id: repId,
    is_active: true,
    is_sellable: true,
  });
  for (const { id: productId } of products) {
    moveStock(write, store, {
      id: random.uuid(),
      storeId,
      locationId: id,
      productId,
      change: IN_VAN,
      type: 'received',
    });
  }
}

function openPriceBook(write: Writer): void {
  const { merchantId: merchant_id, catalogId: catalog_id } = TINY;
  const [partner_id, price_book_id] = ['30000000-0000-4000-8000-0000000000de', BOOK_ID];
  write.put('price_books', { id: BOOK_ID, merchant_id, name: 'Hotels', catalog_id, is_active: true });
  write.put('partners', { id: partner_id, merchant_id, name: 'The Inn', price_book_id, is_active: true });
  write.put('partner_members', { id: 'member', merchant_id, partner_id, customer_id: MEMBER_ID });
  write.put('partner_outlets', { id: 'partner', partner_id, store_id: storeId, is_active: true });
  write.put('outlet_price_books', { id: 'book', price_book_id, store_id: storeId });
}

/** Somebody without a device brings goods to the warehouse for the other outlet, or takes some. */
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
