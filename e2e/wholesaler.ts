/*
 * Writes a wholesale business straight into the test server's store and returns what a test needs
 * to read or change it later. The records come first, in one change, because the opening stock
 * that follows needs the van and the warehouse to be there; yesterday's sale is added last. The
 * returned functions hold on to this store and the ids made here, so they serve only the server
 * they were made for.
 */
import { randomUUID } from 'node:crypto';
import { addCatalog } from '../server/books/catalog/catalogs';
import { assignVan } from '../server/books/field/vans';
import { recordSale } from '../server/books/money/sales';
import { joinTeam } from '../server/books/outlets';
import { balanceAt, floorOf, moveStock } from '../server/books/stock/stock';
import { addUser, CORNER_CASHIER } from '../server/demo/people';
import { Random } from '../server/demo/random';
import { signIn } from '../server/test-client';
import { openSecondOutlet, type TestServer, TINY } from '../server/testing';

const { storeId, merchantId, catalogId, pieceId, customerId, cashier, rep, products } = TINY;
const [, sugar, soap] = products;

export const KIOSK_CASHIER = CORNER_CASHIER;
/**
 * The id is made once, when the module loads, so the product and its later stock mean the same
 * flour. The price is in cents: 32,500 is 325.00.
 */
export const FLOUR = { id: randomUUID(), name: 'Flour 25 kg', price: 32_500 };
const DAY = 86_400_000;

/**
 * Makes the tiny merchant a wholesaler: a kiosk as its second outlet, a warehouse that serves both, a partner who buys
 * sugar for 17.00, a van with ten bags of it, a number to pay out to, and a second catalog.
 */
export function becomeWholesaler(server: TestServer) {
  const { store } = server;
  const kiosk = openSecondOutlet(store);
  const warehouseId = randomUUID();
  const receive = (productId: string, change: number, locationId: string, at = storeId as string) => {
    const id = randomUUID();
    const opening = { type: 'received', reason: 'Opening stock', reference: { type: 'opening', id } };
    store.change({}, (write) =>
      moveStock(write, store, { id, storeId: at, productId, locationId, change, ...opening }),
    );
  };

  // The change returns the van's id, which the opening stock and the count of sugar both need.
  const vanId = store.change({}, (write) => {
    // Nobody else gets in before the owner has set it up.
    write.put('stores', { id: kiosk.id, phone: '+233302000002', platform_channel_id: 'provisions' });
    const seller = addUser(write, new Random(1), KIOSK_CASHIER, 'cashier');
    joinTeam(write, { storeId: kiosk.id, userId: seller.id, role: 'cashier' });
    for (const { id } of [sugar, soap])
      write.put('store_products', { store_id: kiosk.id, product_id: id, is_active: true });
    // Tied to the merchant and to no outlet, so both can draw on it. It is neither a floor nor
    // sellable: goods reach an outlet by transfer.
    write.put('inventory_locations', {
      id: warehouseId,
      store_id: null,
      merchant_id: merchantId,
      code: 'tema',
      name: 'Tema Warehouse',
      location_type: 'warehouse',
      is_active: true,
      is_default: true,
      is_default_floor: false,
      is_sellable: false,
    });

    const of = { merchant_id: merchantId, is_active: true };
    // A member gets sugar for 17.00 along a chain: the customer belongs to the partner, the
    // partner points to this book, the book holds the price of 1700, and outlet_price_books opens
    // it to the shop. Each link names the id "hotels" or "inn", so these must agree.
    write.put('price_books', { ...of, id: 'hotels', name: 'Hotels', catalog_id: catalogId });
    const price = { price_book_id: 'hotels', product_id: sugar.id, uom_id: pieceId, sell_price_cents: 1700 };
    write.put('price_book_sell_options', { id: randomUUID(), ...price });
    write.put('outlet_price_books', { id: randomUUID(), store_id: storeId, price_book_id: 'hotels' });
    write.put('partners', { ...of, id: 'inn', name: 'The Inn', price_book_id: 'hotels' });
    write.put('partner_members', { ...of, id: 'member', partner_id: 'inn', customer_id: customerId });
    write.put('customers', { id: customerId, primary_owner_id: rep.id });

    // The payout names this account as its receiver. Profile and merchant are marked as checked
    // here, since the test doesn't go through those checks.
    const account = { account_name: 'Tiny Trading', account_number: '0244000314', mobile_network: 'mtn-gh' };
    write.put('payout_profiles', { store_id: storeId, ...account, verification_status: 'verified' });
    write.put('merchants', { id: merchantId, kyc_status: 'approved' });

    const kitchen = addCatalog(write, { merchantId, name: 'Kitchen packs', code: 'KITCHEN' });
    // Only the price changes its name for the row; id and name are spread as they are.
    const { price: price_cents, ...flour } = FLOUR;
    write.put('products', {
      ...of,
      ...flour,
      price_cents,
      catalog_id: kitchen.id,
      base_uom_id: pieceId,
      store_id: storeId,
    });

    // A van is assigned to a member of the outlet's team, not to a user, so the rep's row is
    // looked up first.
    const member = store.ofOutlet('store_members', storeId).find((row) => row.user_id === rep.id);
    return String(member && assignVan(write, store, member, { action: 'create', name: 'Van 1' })?.id);
  });
  // Warehouse and van are booked under the shop, the default of receive, and the sugar is counted
  // under it too.
  receive(sugar.id, 200, warehouseId);
  receive(sugar.id, 10, vanId);
  receive(soap.id, 12, floorOf(store, kiosk.id) ?? '', kiosk.id);
  sellYesterday(store);

  return {
    kiosk,
    warehouseId,
    /** The sugar in the warehouse, on the shop's floor, in the van and at the kiosk. */
    sugar: () =>
      [warehouseId, TINY.floorId, vanId, floorOf(store, kiosk.id) ?? ''].map((place, at) =>
        balanceAt(store, at === 3 ? kiosk.id : storeId, sugar.id, place),
      ),
    /** Sugar from the warehouse, as the owner moves it. */
    async bringToShop(quantity: number): Promise<void> {
      const owner = await signIn(server, TINY.owner, { storeId });
      // Source and destination are the same outlet; only the location changes, from warehouse to
      // floor.
      const { id } = await owner.post('/warehouse/transfers', {
        source_store_id: storeId,
        destination_store_id: storeId,
        source_location_id: warehouseId,
        destination_location_id: TINY.floorId,
        items: [{ product_id: sugar.id, uom_id: pieceId, quantity }],
      });
      // Awaited one by one, since goods are shipped before they are received.
      for (const step of ['ship', 'receive']) await owner.post(`/warehouse/transfers/${id}/${step}`);
    },
    receiveFlour: () => receive(FLOUR.id, 10, floorOf(store, kiosk.id) ?? '', kiosk.id),
  };
}

/** For 36.00 in cash. */
function sellYesterday(store: TestServer['store']): void {
  const header = {
    id: randomUUID(),
    store_id: storeId,
    cashier_id: cashier.id,
    subtotal_cents: 3600,
    total_cents: 3600,
    payment_method: 'cash',
    payment_status: 'completed',
    created_at: new Date(Date.now() - DAY).toISOString(),
  };
  // Without lines or movements the sale adds money but takes no stock, so the counts of sugar stay
  // whole.
  store.change({}, (write) => recordSale(write, store, { header, lines: [], movements: [], idempotencyKey: null }));
}
